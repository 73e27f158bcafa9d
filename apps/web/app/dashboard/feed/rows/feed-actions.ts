/*
 * Turns pin, unpin and dismiss into callbacks for one row that share a busy state. `run` is handed
 * out too, so that a caller can put work of its own under the same state.
 */
import {
  useDispatchDismissFeedItem,
  useDispatchPinFeedItem,
  useDispatchUnpinFeedItem,
} from '@zenqo/hooks/local-actions/feed.ts'
import type { FeedItem } from '@zenqo/local-db/feed/feed-item.ts'
import { toast } from 'sonner'
import { useBusy } from '../../pieces/use-busy.ts'

export const SAVE_FAILED = 'Feed update could not be saved'

export type FeedDispatch = (eventId: string) => Promise<{ ok: boolean }>

/** One row's actions, of which one runs at a time. */
export function useFeedActions(item: FeedItem) {
  const pin = useDispatchPinFeedItem()
  const unpin = useDispatchUnpinFeedItem()
  const dismiss = useDispatchDismissFeedItem()
  const { busy, run } = useBusy()
  const save = (dispatch: FeedDispatch) =>
    void run(async () => {
      // Only a resolved result without `ok` raises the toast; a rejection goes on to `run`.
      if (!(await dispatch(item.id)).ok) toast.error(SAVE_FAILED)
    })
  return { busy, run, togglePin: () => save(item.isPinned ? unpin : pin), dismiss: () => save(dismiss) }
}
