import { openX11 } from '@/host/window/x11'

/** The browser shows its window a moment after the page exists. */
const attempts = 20
const attemptIntervalMs = 100

/**
 * Takes the system's title bar and border from the browser's window. False where that can't be done (outside X11): the
 * pages then leave their own window buttons out.
 */
export async function removeSystemFrame(browserProcessId: number): Promise<boolean> {
  if (!process.env.DISPLAY || process.platform === 'win32' || process.platform === 'darwin') return false
  try {
    const x11 = await openX11()
    try {
      for (let attempt = 0; attempt < attempts; attempt++) {
        const window = await x11.findWindow(browserProcessId)
        if (window !== undefined) {
          await x11.removeFrame(window)
          return true
        }
        await new Promise(resolve => setTimeout(resolve, attemptIntervalMs))
      }
      return false
    } finally {
      x11.close()
    }
  } catch (error) {
    console.log('The window keeps its title bar:', (error as Error).message)
    return false
  }
}
