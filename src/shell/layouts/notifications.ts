import { ref } from 'vue'
import type { Notification } from '@/instruments/logging/logger'

const noBadge = { color: 'red', textColor: 'black' }

/** Shows what the logger wants the user to know, and counts what he may have missed: everything but good news. */
export function useNotifications(show: (notification: Notification & { html: false }) => void) {
  const unreadCount = ref(0)
  const badge = ref(noBadge)

  function receive(notification: Notification): void {
    const type: string = notification.type
    if (type !== 'positive') {
      unreadCount.value += 1
      badge.value = type === 'negative' ? { color: 'red', textColor: 'white' } : { color: 'yellow', textColor: 'black' }
    }
    // Instrument replies stand in these texts: never as HTML.
    show({ ...notification, html: false })
  }

  return { unreadCount, badge, receive }
}
