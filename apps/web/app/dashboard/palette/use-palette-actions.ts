import {
  useDispatchArchive,
  useDispatchMarkRead,
  useDispatchMarkUnread,
  useDispatchSnooze,
  useDispatchStar,
  useDispatchUnstar,
} from '@zenqo/hooks/local-actions/mail.ts'
import { useDispatchSnoozeCreate, useDispatchSnoozeReschedule } from '@zenqo/hooks/local-actions/work.ts'
import { useMemo } from 'react'
import { v7 as newId } from 'uuid'
import type { PaletteActions } from './intents/dispatch-intent.ts'

export function usePaletteActions(): PaletteActions {
  const archive = useDispatchArchive()
  const markRead = useDispatchMarkRead()
  const markUnread = useDispatchMarkUnread()
  const star = useDispatchStar()
  const unstar = useDispatchUnstar()
  const snoozeMail = useDispatchSnooze()
  const createSnooze = useDispatchSnoozeCreate()
  const rescheduleSnooze = useDispatchSnoozeReschedule()
  return useMemo(() => {
    const mail = {
      'mail.archive': archive,
      'mail.markRead': markRead,
      'mail.markUnread': markUnread,
      'mail.star': star,
      'mail.unstar': unstar,
    }
    return {
      mail: async (op, messageId) => (await mail[op](messageId)).ok,
      snoozeMail: async (messageId, until) => (await snoozeMail(messageId, until)).ok,
      createSnooze: async snooze => (await createSnooze({ ...snooze, id: newId() })).ok,
      rescheduleSnooze: async (id, until) => (await rescheduleSnooze(id, until)).ok,
    }
  }, [archive, markRead, markUnread, star, unstar, snoozeMail, createSnooze, rescheduleSnooze])
}
