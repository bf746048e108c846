import { toError } from '@/base/failures'
import { settings } from '@/base/settings'

export type Properties = Record<string, unknown>

/** Reports of usage and failures to the maker's telemetry service. Nothing is sent or loaded without an address. */
interface Telemetry {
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
      const exception = toError(failure)
      client.then(loaded => loaded?.trackException({ exception, properties })).catch(report)
    },
  }
}

/**
 * A copy in which no address has a query. In an ordinary browser the page's address holds the access token, and it
 * stands in many fields of a report, also in each line of a stack that leads through the bridge.
 */
function withoutQueries(value: unknown): unknown {
  if (typeof value === 'string') return value.replace(/(\/[^\s?#]*)\?[^\s#]+/g, '$1')
  if (Array.isArray(value)) return value.map(withoutQueries)
  if (typeof value !== 'object' || value === null || Object.getPrototypeOf(value) !== Object.prototype) return value
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, withoutQueries(member)]))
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
  client.addTelemetryInitializer(item => void Object.assign(item, withoutQueries({ ...item })))
  client.context.application.ver = __APP_VERSION__
  return client
}
