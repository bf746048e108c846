import { onMounted } from 'vue'
import { logger } from '@/instruments/logging/logger'

/** In a component's set-up: tells the telemetry service that the component is used. */
export function reportMounting(name: string): void {
  onMounted(() => logger.genericInsight('Component mounted', { name }))
}
