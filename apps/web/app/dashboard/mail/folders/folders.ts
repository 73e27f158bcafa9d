import type { SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'

export type FlatFolder = keyof typeof FOLDERS
export type MailFolder = Exclude<FlatFolder, 'all'>

/** In the order of the mailbox panel. */
export const FOLDERS = {
  all: { title: 'All mail', icon: 'action.email' },
  starred: { title: 'Starred', icon: 'status.favorite' },
  sent: { title: 'Sent', icon: 'action.send' },
  drafts: { title: 'Drafts', icon: 'action.newDraft' },
  archive: { title: 'Archive', icon: 'action.archive' },
  trash: { title: 'Trash', icon: 'action.delete' },
  spam: { title: 'Spam', icon: 'status.error' },
} as const satisfies Record<string, { title: string; icon: SemanticIconName }>

export const isFlatFolder = (view: string): view is FlatFolder => Object.hasOwn(FOLDERS, view)

export const EMPTY_FOLDERS: Record<MailFolder, { title: string; body: string; icon: SemanticIconName }> = {
  archive: {
    title: 'Archive is empty',
    body: 'Messages you archive from Inbox land here. Move them back any time.',
    icon: 'action.archive',
  },
  drafts: { title: 'No drafts', body: 'Anything you start writing autosaves here.', icon: 'action.edit' },
  sent: {
    title: 'Nothing sent yet',
    body: 'Compose a message and your sent mail will appear here.',
    icon: 'action.send',
  },
  spam: {
    title: 'No spam',
    body: 'Provider-flagged spam appears here. Mark Not spam to move it back.',
    icon: 'status.error',
  },
  starred: {
    title: 'No starred mail',
    body: 'Stars from any folder land here. Use them to flag mail you want to come back to.',
    icon: 'status.favorite',
  },
  trash: {
    title: 'Trash is empty',
    body: 'Messages you trash land here. Empty Trash clears them permanently.',
    icon: 'action.delete',
  },
}
