/*
 * Collects the operations in two forms. The object is keyed by export name, and the actions of
 * screens are built and typed from it. The map is keyed by the name that an outbox row stores, and
 * leads from a queued change back to its code. Whatever is added to the object gets into the map
 * as well, while the map also holds two operations that screens are not offered.
 */
import { z } from 'zod'
import { groupCreate, groupCreateFromCluster, groupDelete, groupReorder, groupUpdate } from './groups/groups.ts'
import { groupAddMember, groupRemoveMember } from './groups/members.ts'
import { feedDismiss, feedMarkAllRead, feedMarkRead, feedPin, feedUnpin } from './home/feed.ts'
import { homeBoardSave } from './home/home-board.ts'
import { inboxConversationAct } from './mail/conversations.ts'
import { mailDraftDelete, mailDraftSave } from './mail/drafts.ts'
import { inboxSplitsSave } from './mail/inbox-splits.ts'
import {
  mailArchive,
  mailClassify,
  mailEmptyTrash,
  mailMarkRead,
  mailMarkUnread,
  mailSnooze,
  mailStar,
  mailTrash,
  mailUnarchive,
  mailUnsnooze,
  mailUnstar,
  mailUntrash,
} from './mail/messages.ts'
import { defineOperation, type Operation } from './operation.ts'
import { contactCreate } from './people/contact-create.ts'
import {
  companyNoteCreate,
  companyNoteDelete,
  companyNotePin,
  companyNoteUnpin,
  companyNoteUpdate,
  noteCreate,
  noteDelete,
  notePin,
  noteUnpin,
  noteUpdate,
} from './people/notes.ts'
import { snoozeCancel, snoozeCreate, snoozeReschedule } from './work/snoozes.ts'
import { taskComplete, taskCreate, taskDelete, taskUncomplete, taskUpdate } from './work/tasks.ts'

/** What screens can change. */
export const operations = {
  contactCreate,
  noteCreate,
  noteUpdate,
  noteDelete,
  notePin,
  noteUnpin,
  companyNoteCreate,
  companyNoteUpdate,
  companyNoteDelete,
  companyNotePin,
  companyNoteUnpin,
  groupCreate,
  groupCreateFromCluster,
  groupUpdate,
  groupDelete,
  groupAddMember,
  groupRemoveMember,
  groupReorder,
  snoozeCreate,
  snoozeCancel,
  snoozeReschedule,
  taskCreate,
  taskUpdate,
  taskComplete,
  taskUncomplete,
  taskDelete,
  mailArchive,
  mailUnarchive,
  mailTrash,
  mailUntrash,
  mailEmptyTrash,
  mailMarkRead,
  mailMarkUnread,
  mailStar,
  mailUnstar,
  mailSnooze,
  mailUnsnooze,
  mailClassify,
  mailDraftSave,
  mailDraftDelete,
  inboxConversationAct,
  inboxSplitsSave,
  feedMarkRead,
  feedMarkAllRead,
  feedPin,
  feedUnpin,
  feedDismiss,
}

/** Only the server does anything about it. */
const mailLinkContact = defineOperation({
  name: 'mail.linkContact',
  schema: z.unknown(),
  // No row of the mirror is touched, so none gets protected while the change waits.
  targets: () => [],
  // The payload goes on as it came, whatever its shape.
  apply: async (_, payload) => ({ outboxPayload: payload, value: null }),
})

/** Other clients make the last two, and an outbox may hold them. */
const byName = new Map<string, Operation>(
  [...Object.values(operations), homeBoardSave, mailLinkContact].map(operation => [operation.name, operation]),
)

/**
 * The key is the stored name: "group.create" finds groupCreate. Null means that this client
 * doesn't know the operation; callers then take it to touch no rows and to have no related slices,
 * rather than fail.
 */
export const findOperation = (name: string): Operation | null => byName.get(name) ?? null
