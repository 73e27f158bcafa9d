/*
 * Hooks that pin, unpin or dismiss one feed item; the screen passes just the item's id.
 */
import { dispatcher } from './dispatcher.ts'

const item = (id: string) => ({ id })

export const useDispatchPinFeedItem = dispatcher(({ feedPin }) => feedPin, item)
export const useDispatchUnpinFeedItem = dispatcher(({ feedUnpin }) => feedUnpin, item)
export const useDispatchDismissFeedItem = dispatcher(({ feedDismiss }) => feedDismiss, item)
