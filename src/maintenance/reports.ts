import { onMounted } from 'vue'
import { logger } from '@/instruments/logging/logger'

/** Logs under `code`, a number of `LogMap`, and tells the user: the message, or `shown` in its place. */
export function reportSuccess(message: string, code: number, shown = message): void {
  logger
    .genericLog(message, { code, notifyUser: true, notifyOptions: { message: shown } })
    .catch(failure => console.error('A success could not be reported:', failure))
}

/** In a component's set-up: tells the telemetry service that the component is used. */
export function reportMounting(name: string): void {
  onMounted(() => logger.genericInsight('Component mounted', { name }))
}
