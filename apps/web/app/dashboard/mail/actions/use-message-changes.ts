import {
  useDispatchArchive,
  useDispatchMarkRead,
  useDispatchMarkUnread,
  useDispatchStar,
  useDispatchTrash,
  useDispatchUnarchive,
  useDispatchUnstar,
  useDispatchUntrash,
} from '@zenqo/hooks/local-actions/mail.ts'
import { useMemo } from 'react'

export type MessageChange = keyof ReturnType<typeof useMessageChanges>

/** The changes to a single mail, under the names that the same changes to a conversation have. */
export function useMessageChanges() {
  const archive = useDispatchArchive()
  const unarchive = useDispatchUnarchive()
  const trash = useDispatchTrash()
  const untrash = useDispatchUntrash()
  const markRead = useDispatchMarkRead()
  const markUnread = useDispatchMarkUnread()
  const star = useDispatchStar()
  const unstar = useDispatchUnstar()
  return useMemo(
    () => ({ archive, unarchive, trash, untrash, markRead, markUnread, star, unstar }),
    [archive, unarchive, trash, untrash, markRead, markUnread, star, unstar],
  )
}
