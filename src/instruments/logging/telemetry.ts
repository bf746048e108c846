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

const partsWithAddresses = ['baseData', 'data', 'properties', 'ext', 'trace']

/** In an ordinary browser the page's address holds the access token, and addresses stand in many fields of a report. */
function removeQueries(report: object): void {
  const fields = report as Record<string, unknown>
  for (const [name, value] of Object.entries(fields)) {
    if (typeof value === 'string' && value.includes('?')) fields[name] = value.replace(/(\/[^\s?#]*)\?[^\s#]+/g, '$1')
    else if (typeof value === 'object' && value !== null && partsWithAddresses.includes(name)) {
      removeQueries((fields[name] = { ...value }))
    }
  }
}

async function loadClient(connectionString: string) {
  const { ApplicationInsights } = await import('@microsoft/applicationinsights-web')
  const client = new ApplicationInsights({
    config: {
      connectionString,
      enableAutoRouteTracking: true,
      disableCookiesUsage: true,
      // The logger reports uncaught errors itself.
      disableExceptionTracking: true,
      // Settings come from here only, not from the service's own server.
      extensionConfig: { AppInsightsCfgSyncPlugin: { cfgUrl: '' } },
    },
  })
  client.loadAppInsights()
  client.addTelemetryInitializer(item => void removeQueries(item))
  client.context.application.ver = __APP_VERSION__
  return client
}
