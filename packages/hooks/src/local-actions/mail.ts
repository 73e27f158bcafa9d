/*
 * Turns what a mail screen says into the input of one change. Archiving, trashing and marking as
 * read, with their opposites, take several messages in one change, while starring and snoozing
 * take one message. Drafts to save, conversation actions and inbox splits are passed on as the
 * screen gives them.
 */
import { v7 as newId } from 'uuid'
import { dispatcher, plainDispatcher } from './dispatcher.ts'

/**
 * Ids come as separate arguments: `('a', 'b')` gives `{ messageIds: ['a', 'b'] }`. A screen that
 * holds an array has to spread it.
 */
const messages = (...messageIds: string[]) => ({ messageIds })
const message = (messageId: string) => ({ messageId })

export const useDispatchArchive = dispatcher(({ mailArchive }) => mailArchive, messages)
export const useDispatchUnarchive = dispatcher(({ mailUnarchive }) => mailUnarchive, messages)
export const useDispatchTrash = dispatcher(({ mailTrash }) => mailTrash, messages)
export const useDispatchUntrash = dispatcher(({ mailUntrash }) => mailUntrash, messages)
export const useDispatchMarkRead = dispatcher(({ mailMarkRead }) => mailMarkRead, messages)
export const useDispatchMarkUnread = dispatcher(({ mailMarkUnread }) => mailMarkUnread, messages)
export const useDispatchStar = dispatcher(({ mailStar }) => mailStar, message)
export const useDispatchUnstar = dispatcher(({ mailUnstar }) => mailUnstar, message)
export const useDispatchEmptyTrash = dispatcher(
  ({ mailEmptyTrash }) => mailEmptyTrash,
  () => ({}),
)
/**
 * Each call makes a new `snoozedItemId`, even for the same message. An empty `contextText` is left
 * out.
 */
export const useDispatchSnooze = dispatcher(
  ({ mailSnooze }) => mailSnooze,
  (messageId: string, until: Date | string | number, contextText?: string) => ({
    messageId,
    until,
    snoozedItemId: newId(),
    ...(contextText && { contextText }),
  }),
)

export const useDispatchDraftSave = plainDispatcher(({ mailDraftSave }) => mailDraftSave)
export const useDispatchDraftDelete = dispatcher(
  ({ mailDraftDelete }) => mailDraftDelete,
  (id: string) => ({ id }),
)

export const useDispatchInboxConversationAction = plainDispatcher(({ inboxConversationAct }) => inboxConversationAct)
export const useDispatchInboxSplitsSave = plainDispatcher(({ inboxSplitsSave }) => inboxSplitsSave)
