import { onBeforeRouteLeave } from 'vue-router'
import type { Translate } from '@/i18n/messages'
import { confirmDialog } from '@/shell/confirm-dialog'

/** A download ends with its page, and one over the serial line may have taken hours: a stray click must not cost them. */
export function useQuestionOnLeaving(isTransferring: () => boolean, t: Translate): void {
  onBeforeRouteLeave(({ name, params }) => {
    // The rail's Disconnect goes there, and ends the link whatever the answer would be.
    const isDisconnecting = name === 'connection' && !params.connectionType
    if (isDisconnecting || !isTransferring()) return true
    return confirmDialog(t('leaving.title'), t('leaving.question'), t('leaving.leave'), t('leaving.stay'), {
      isDestructive: true,
    })
  })
}
