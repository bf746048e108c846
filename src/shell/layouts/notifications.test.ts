/*
 * Feeds three notifications through one receiver and checks the count, the badge and what is
 * passed on to be shown.
 */
import { expect, it } from 'vitest'
import type { Notification } from '@/instruments/logging/logger'
import { useNotifications } from './notifications'

it('counts all but good news, colours the badge by the latest, and never shows HTML', () => {
  const shown: unknown[] = []
  const { unreadCount, badge, receive } = useNotifications(notification => shown.push(notification))
  const take = (type: string) => receive({ type, message: '<b>OK</b>', html: true } as unknown as Notification)
  take('negative')
  expect([unreadCount.value, badge.value]).toEqual([1, { color: 'red', textColor: 'white' }])
  take('warning')
  take('positive')
  // The good news came last but changed neither value: two of three are counted, and the colour is
  // still the warning's.
  expect([unreadCount.value, badge.value]).toEqual([2, { color: 'yellow', textColor: 'black' }])
  expect(shown).toHaveLength(3)
  expect(shown[2]).toEqual({ type: 'positive', message: '<b>OK</b>', html: false })
})
