import { defineStore } from 'pinia'
import type {} from 'pinia-plugin-persistedstate'
import { Dark } from 'quasar'
import { computed, ref, watch } from 'vue'
import type { Language } from '@/i18n/messages'
import { LogMap, logger } from '@/instruments/logging/logger'

export type Theme = 'light' | 'dark' | 'system'
type RightDrawerStatus = 'helpGuide' | 'commandLineTool' | 'closed'

interface PrivacyState {
  /** Of the notice that was acknowledged. */
  version: number
  reviewed: boolean | undefined
  date: Date
}

interface FirmwarePageState {
  fwFile: File | undefined
  fwFileName: string | undefined
}

/** Least width in pixels that the page keeps beside the drawer before the rail shrinks to its icons. */
const pageWidthLimit = 900
const fullRailWidth = 250

/** The user's preferences and the modes of the whole application. */
export const useAppStore = defineStore(
  'app',
  () => {
    const theme = ref<Theme>('system')
    const locale = ref<Language>('en')
    const isAutoCheckingForFwUpdates = ref(true)
    const privacyState = ref<PrivacyState>({ version: 0, reviewed: undefined, date: new Date() })
    const lastAcknowledgeReleaseLogVersion = ref<string>()
    const rightDrawerStatus = ref<RightDrawerStatus>('helpGuide')
    const rightDrawerWidth = ref(700)

    /** A firmware upgrade runs: the end of the link is the instrument's reboot. */
    const isUpdatingFw = ref(false)
    /** In ms since 1970. */
    const mountTime = ref(0)
    const showAdvanced = ref(false)
    const showDeveloper = ref(false)
    const useUTC = ref(false)
    const firmwarePageState = ref<FirmwarePageState>({ fwFile: undefined, fwFileName: undefined })
    const isRailNavigationMinimized = ref(false)

    const isDesktop = window.runtimeBridge !== undefined
    const isMacOs = /Macintosh/.test(navigator.userAgent)
    const swVersion = __APP_VERSION__
    const swVersionString = swVersion + (isDesktop ? '(e)' : '(w)')
    const isDarkTheme = computed(() => Dark.isActive)
    const rightDrawerOpen = computed(() => rightDrawerStatus.value !== 'closed')

    function fitLayout(): void {
      const { innerWidth } = window
      rightDrawerWidth.value = innerWidth >= 1440 ? 600 : innerWidth > 1200 ? 500 : 400
      fitRail()
    }

    function fitRail(): void {
      const drawerWidth = rightDrawerOpen.value ? rightDrawerWidth.value : 0
      isRailNavigationMinimized.value = window.innerWidth - drawerWidth - fullRailWidth < pageWidthLimit
    }

    function toggleDrawer(status: RightDrawerStatus, name: string, functionName: string): void {
      const isOpening = rightDrawerStatus.value !== status
      rightDrawerStatus.value = isOpening ? status : 'closed'
      if (isOpening) reportUse(name, functionName)
      fitLayout()
    }

    const toggleHelpGuide = () => toggleDrawer('helpGuide', 'HelpGuide', 'toggleHelpGuide')

    function onKeyDown(event: KeyboardEvent): void {
      const isChord = event.ctrlKey && event.altKey
      if (isChord && event.code === 'KeyN') {
        showAdvanced.value = !showAdvanced.value
        if (showAdvanced.value) reportUse('AdvancedMode', 'keyPress')
      } else if (isChord && event.code === 'KeyD') {
        showDeveloper.value = !showDeveloper.value
        if (showDeveloper.value) reportUse('DeveloperMode', 'keyPress')
      } else if (!isChord && event.code === 'F1') {
        event.preventDefault()
        event.stopPropagation()
        toggleHelpGuide()
      }
    }

    // Ahead of every page, which may keep keys to itself.
    window.addEventListener('keydown', onKeyDown, { capture: true })
    window.addEventListener('resize', fitLayout)
    watch(theme, chosen => Dark.set(chosen === 'system' ? 'auto' : chosen === 'dark'), { immediate: true })
    fitLayout()

    return {
      theme,
      locale,
      isAutoCheckingForFwUpdates,
      privacyState,
      lastAcknowledgeReleaseLogVersion,
      rightDrawerStatus,
      rightDrawerWidth,
      isUpdatingFw,
      mountTime,
      showAdvanced,
      showDeveloper,
      useUTC,
      firmwarePageState,
      isRailNavigationMinimized,

      isDesktop,
      isMacOs,
      swVersion,
      swVersionString,
      isDarkTheme,
      rightDrawerOpen,

      seenLatestReleaseLog: () => lastAcknowledgeReleaseLogVersion.value === swVersion,
      acknowledgeLatestReleaseLog: () => void (lastAcknowledgeReleaseLogVersion.value = swVersion),
      toggleHelpGuide,
      toggleCommandLineTool: () => toggleDrawer('commandLineTool', 'CommandLineTool', 'toggleCommandLineTool'),
      closeRightDrawer() {
        rightDrawerStatus.value = 'closed'
        fitLayout()
      },
      toggleIsRailNavigationMinimized(isMinimized = !isRailNavigationMinimized.value) {
        isRailNavigationMinimized.value = isMinimized
      },
      onAfterRestore() {
        // The command line never opens by itself.
        if (rightDrawerStatus.value === 'commandLineTool') rightDrawerStatus.value = 'closed'
        // Stored as text.
        privacyState.value.date = new Date(privacyState.value.date)
        // It was fitted beside the drawer of a first start.
        fitRail()
      },
      async logUnmountApp() {
        await logger.genericLog(
          'Application closed',
          { level: 'INFO', code: LogMap.APPLICATION_STOP },
          {
            appRunTime: (Date.now() - mountTime.value) / 1000,
            theme: theme.value,
            themeType: isDarkTheme.value ? 'dark' : 'light',
          },
        )
      },
    }
  },
  {
    persist: {
      key: 'quorvaneAppStore',
      pick: [
        'theme',
        'isAutoCheckingForFwUpdates',
        'locale',
        'privacyState',
        'rightDrawerStatus',
        'lastAcknowledgeReleaseLogVersion',
        'rightDrawerWidth',
      ],
      afterHydrate: ({ store }) => store.onAfterRestore(),
    },
  },
)

function reportUse(name: string, functionName: string): void {
  logger.genericInsight('Using feature', { name, function: functionName })
}
