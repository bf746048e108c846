import { defineAsyncComponent } from 'vue'
import { uiModulesI18nPlugin } from '@/i18n/support/ui-modules-i18n'
import { startApplication } from '@/shell/start-application'

// The one place that knows both the shell and the features above it: each adds here what `Features` asks for.
void startApplication({
  pages: {
    CTD: () => import('@/planning/ctd/CtdPage.vue'),
    testInstrument: () => import('@/live/TestInstrument.vue'),
    diagnostics: () => import('@/diagnostics/DiagnosticsPage.vue'),
    conversion: () => import('@/data/conversion/FileConversion.vue'),
    downloadData: () => import('@/data/download/DownloadData.vue'),
    maintenance: () => import('@/maintenance/MaintenancePage.vue'),
    calibration: () => import('@/maintenance/calibration/CalibrationPage.vue'),
    planning: () => import('@/planning/wizard/frame/PlanningPage.vue'),
    software: () => import('@/support/software/SoftwarePage.vue'),
    support: () => import('@/support/page/SupportPage.vue'),
  },
  HelpGuide: defineAsyncComponent(() => import('@/support/help/HelpGuide.vue')),
  CommandLineTool: defineAsyncComponent(() => import('@/command-line/CommandLineTool.vue')),
  SoftwareLogDialog: () => import('@/support/software/log/SoftwareLogDialog.vue'),
  ReleaseLogDialog: () => import('@/support/software/release-log/ReleaseLogDialog.vue'),
  UpdateDialog: () => import('@/support/software/update/UpdateDialog.vue'),
  stopDataStream: async () => (await import('@/live/start/stop-stream')).stopDataStream(),
  stopDiagnostics: async () => (await import('@/diagnostics/measurement/stop-measurement')).stopDiagnostics(),
  stopCalibration: async () =>
    (await import('@/maintenance/calibration/compass/compass-procedure')).stopCompassCalibration(),
  settleCompassReset: async instrument =>
    (await import('@/maintenance/firmware/orvex/compass-reset')).useCompassReset().settle(instrument),
  uiModulesI18nPlugin,
})
