import type { Component } from 'vue'
import type { PlanningStep } from '../../document/deployment'
import ApplicationStep from '../steps/ApplicationStep.vue'
import DeploymentStep from '../steps/DeploymentStep.vue'
import EnvironmentStep from '../steps/EnvironmentStep.vue'
import HardwareStep from '../steps/HardwareStep.vue'
import MeasurementsStep from '../steps/MeasurementsStep.vue'
import TelemetryStep from '../steps/TelemetryStep.vue'

interface Step {
  name: PlanningStep
  /** Message key. */
  title: string
  icon: string
  Body: Component
}

export const steps: Step[] = [
  { name: 'hardware', title: 'steps.hardware', icon: 'fa-thin fa-microchip', Body: HardwareStep },
  { name: 'application', title: 'steps.application', icon: 'fa-thin fa-list', Body: ApplicationStep },
  { name: 'environment', title: 'steps.environment', icon: 'fa-thin fa-water', Body: EnvironmentStep },
  { name: 'measurements', title: 'steps.measurements', icon: 'fa-thin fa-chart-scatter', Body: MeasurementsStep },
  { name: 'telemetry', title: 'steps.telemetry', icon: 'fa-thin fa-input-numeric', Body: TelemetryStep },
  { name: 'deploy', title: 'steps.deployment', icon: 'fa-thin fa-water-arrow-down', Body: DeploymentStep },
]
