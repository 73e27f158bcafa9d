import {
  useDispatchMarkRead,
  useDispatchMarkUnread,
  useDispatchSnooze,
  useDispatchStar,
  useDispatchUnstar,
} from '@zenqo/hooks/local-actions/mail.ts'
import { useDispatchSnoozeCreate, useDispatchSnoozeReschedule } from '@zenqo/hooks/local-actions/work.ts'
import { useMemo } from 'react'
import { v7 as newId } from 'uuid'
import { requestThreadArchive } from '../shell-signals/signals.ts'
import type { PaletteActions } from './intents/dispatch-intent.ts'

export function usePaletteActions(): PaletteActions {
  const markRead = useDispatchMarkRead()
  const markUnread = useDispatchMarkUnread()
  const star = useDispatchStar()
  const unstar = useDispatchUnstar()
  const snoozeMail = useDispatchSnooze()
  const createSnooze = useDispatchSnoozeCreate()
  const rescheduleSnooze = useDispatchSnoozeReschedule()
  return useMemo(() => {
    const mail = {
      'mail.markRead': markRead,
      'mail.markUnread': markUnread,
      'mail.star': star,
      'mail.unstar': unstar,
    }
    return {
      async mail(op, messageId) {
        if (op !== 'mail.archive') return (await mail[op](messageId)).ok
        requestThreadArchive(messageId)
        return true
      },
      snoozeMail: async (messageId, until) => (await snoozeMail(messageId, until)).ok,
      createSnooze: async snooze => (await createSnooze({ ...snooze, id: newId() })).ok,
      rescheduleSnooze: async (id, until) => (await rescheduleSnooze(id, until)).ok,
    }
  }, [markRead, markUnread, star, unstar, snoozeMail, createSnooze, rescheduleSnooze])
}
