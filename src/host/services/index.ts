import { createConfiguratorService } from '@/host/services/configurator'
import { createFileWriterService } from '@/host/services/file-writer'
import { createFtpService } from '@/host/services/ftp-client'
import { createSerialChooserService } from '@/host/services/serial-chooser'
import { createSerialService } from '@/host/services/serial-port'
import type { ServiceFactory } from '@/host/services/service'
import { createSystemService } from '@/host/services/system'
import { createTcpService } from '@/host/services/tcp-socket'
import { createTlsAgentService } from '@/host/services/tls-agent'
import { createUdpService } from '@/host/services/udp-socket'

/** What a page may create in the host, by the kind that its bridge script names. */
export const serviceFactories: Record<string, ServiceFactory> = {
  configurator: createConfiguratorService,
  files: createFileWriterService,
  ftp: createFtpService,
  serial: createSerialService,
  'serial-chooser': createSerialChooserService,
  system: createSystemService,
  tcp: createTcpService,
  tls: createTlsAgentService,
  udp: createUdpService,
}
