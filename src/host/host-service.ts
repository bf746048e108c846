import { bringDialogsBack, showOpenDialog, showSaveDialog, toAbsolutePath } from '@/host/dialogs'
import { getSystemLocale } from '@/host/locale'
import type { DialogOptions } from '@/host/protocol'
import type { ServiceFactory } from '@/host/services/service'
import type { ApplicationWindow } from '@/host/window/application-window'

/** What a page asks of the host itself: its window, the system's dialogs and locale. */
export function createHostServiceFactory(getWindow: () => ApplicationWindow | undefined): ServiceFactory {
  return () => {
    const pageEnd = new AbortController()
    return {
      operations: {
        'dialog:showOpenDialog': (options?: DialogOptions) => showOpenDialog(pageEnd.signal, options),
        'dialog:showSaveDialog': (options?: DialogOptions) => showSaveDialog(pageEnd.signal, options),
        bringDialogsBack,
        toAbsolutePath,
        'locale:getSystemLocale': () => getSystemLocale(),
        windowActions: (action: string) => getWindow()?.act(action),
        getWindowBounds: () => getWindow()?.getBounds(),
        setWindowBounds: (left: number, top: number, width: number, height: number) =>
          getWindow()?.setBounds({ left, top, width, height }),
        answerFileInputs: (isOn: boolean) => getWindow()?.answerFileInputs(isOn),
      },
      dispose: () => pageEnd.abort(),
    }
  }
}
