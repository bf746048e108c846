import { settings } from '@/base/settings'

export type Properties = Record<string, unknown>

/** Reports of usage and failures to the maker's telemetry service. Nothing is sent or loaded without an address. */
export interface Telemetry {
  trackEvent(name: string, properties: Properties): void
  trackException(failure: unknown, properties: Properties): void
}

export function createTelemetry(connectionString: string = settings.telemetryConnectionString): Telemetry {
  if (!connectionString) return { trackEvent: () => undefined, trackException: () => undefined }
  const report = (failure: unknown): undefined => void console.error('Telemetry failed:', failure)
  const client = loadClient(connectionString).catch(report)
  return {
    trackEvent(name, properties) {
      client.then(loaded => loaded?.trackEvent({ name, properties })).catch(report)
    },
    trackException(failure, properties) {
      const exception = failure instanceof Error ? failure : new Error(String(failure))
      client.then(loaded => loaded?.trackException({ exception, properties })).catch(report)
    },
  }
}

async function loadClient(connectionString: string) {
  const { ApplicationInsights } = await import('@microsoft/applicationinsights-web')
  const client = new ApplicationInsights({
    config: {
      connectionString,
      enableAutoRouteTracking: true,
      // The logger reports uncaught errors itself.
      disableExceptionTracking: true,
      // Settings come from here only, not from the service's own server.
      extensionConfig: { AppInsightsCfgSyncPlugin: { cfgUrl: '' } },
    },
  })
  client.loadAppInsights()
  client.context.application.ver = __APP_VERSION__
  return client
}
