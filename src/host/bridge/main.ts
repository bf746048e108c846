/*
 * Puts the bridge objects on window for the pages, then adds the serial ports, window frame and
 * drop handling. The steps run once, as the module loads, with the globals in place before the
 * rest. The last branch splits on whether the page runs in an ordinary browser.
 */
import { getBoot } from '@/host/bridge/boot'
import { keepBrowserOut, refuseStrayDrops } from '@/host/bridge/browser-habits'
import { eventsBridge } from '@/host/bridge/events-bridge'
import { fileSystemBridge, fileWriterBridge } from '@/host/bridge/file-bridge'
import { installFolderPicker } from '@/host/bridge/folder-picker'
import { ftpBridge } from '@/host/bridge/ftp-bridge'
import { fileDialogBridge, hostRemote, runtimeBridge, windowBridge } from '@/host/bridge/host-bridge'
import { showLostHostNotice } from '@/host/bridge/lost-host-notice'
import { installSerial } from '@/host/bridge/serial-bridge'
import { socketBridge } from '@/host/bridge/socket-bridge'
import { fileExplorerBridge, os, tlsBridge, urlBridge } from '@/host/bridge/system-bridge'
import { udpConfiguratorBridge } from '@/host/bridge/udp-configurator-bridge'
import { installWindowFrame } from '@/host/bridge/window-frame'
import type { BridgeApi } from '@/host/protocol'

const bridgeApi: BridgeApi = {
  runtimeBridge,
  fileSystemBridge,
  fileWriterBridge,
  tlsBridge,
  fileDialogBridge,
  ftpBridge,
  windowBridge,
  urlBridge,
  fileExplorerBridge,
  socketBridge,
  udpConfiguratorBridge,
  eventsBridge,
  os,
}

for (const [name, object] of Object.entries(bridgeApi)) {
  // defineProperty leaves writable and configurable false, so a page can't replace a bridge. The
  // freeze is shallow: members of the bridge itself are fixed, but an object nested in it, such as
  // tcpSocket, is not.
  Object.defineProperty(window, name, { value: Object.freeze(object), enumerable: true })
}
installSerial()
if (!getBoot().hasSystemFrame) installWindowFrame()
refuseStrayDrops()
if (getBoot().isPlainBrowser) {
  hostRemote.on('close', showLostHostNotice)
} else {
  keepBrowserOut()
  installFolderPicker()
  // A disabled button gives no click, and the page may stop this event too.
  addEventListener('pointerdown', () => void hostRemote.call('bringDialogsBack').catch(() => undefined), true)
}
