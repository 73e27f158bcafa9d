import { GROUP_OPERATIONS } from '../groups/group-command.ts'

/** By table: the changes that can be about any of its rows, whichever there are. */
export const ABOUT_WHOLE_TABLES: Readonly<Record<string, readonly string[]>> = {
  mailbox_messages: ['mail.emptyTrash'],
  feed_events: ['feed.markAllRead'],
  contact_lists: GROUP_OPERATIONS,
  contact_list_members: GROUP_OPERATIONS,
}
