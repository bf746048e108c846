import { onBeforeRouteLeave } from 'vue-router'
import { confirmDialog } from '@/components/confirm-dialog'
import type { Translate } from '@/i18n/messages'

/** A download ends with its page, and one over the serial line may have taken hours: a stray click must not cost them. */
export function useQuestionOnLeaving(isTransferring: () => boolean, t: Translate): void {
  onBeforeRouteLeave(() => {
    if (!isTransferring()) return true
    return confirmDialog(t('leaving.title'), t('leaving.question'), t('leaving.leave'), t('leaving.stay'), {
      isDestructive: true,
    })
  })
}
