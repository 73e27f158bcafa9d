import type { CommandSelection } from '@zenqo/command-kit/command.ts'
import { withQuery } from '../../navigation/addresses.ts'
import { INBOX_HREF } from '../../navigation/mail-address.ts'
import type { CommandIntent, PaletteProvider } from '../intents/command-intent.ts'
import { FOCUS_NOTE_COMPOSER_EVENT } from '../../shell-signals/signals.ts'
import { byScore } from './score-of-title.ts'

interface Verb {
  id: string
  title: string
  icon: string
  keywords: readonly string[]
  shortcut?: string
  /** Null when it doesn't fit what is selected. */
  intentFor(selection: CommandSelection | null): CommandIntent | null
}

const VERBS: readonly Verb[] = [
  {
    id: 'compose-new',
    title: 'Compose',
    icon: 'Edit05',
    keywords: ['new', 'mail', 'write', 'email', 'compose'],
    intentFor: () => ({ kind: 'navigate', to: withQuery(INBOX_HREF, { compose: '1' }) }),
  },
  {
    id: 'mail-archive',
    title: 'Archive thread',
    icon: 'Archive',
    keywords: ['archive', 'done'],
    shortcut: 'E',
    intentFor: selection =>
      selection?.kind === 'thread' && !selection.meta?.['isTrashed']
        ? { kind: 'local-mutation', op: 'mail.archive', input: { messageId: selection.id } }
        : null,
  },
  {
    id: 'contact-add-note',
    title: 'Add a note',
    icon: 'PencilLine',
    keywords: ['note', 'write', 'add'],
    intentFor: selection =>
      selection?.kind === 'contact' ? { kind: 'callback', run: () => focusNoteComposer(selection.id) } : null,
  },
]

/** The page of that person opens its note field. */
const focusNoteComposer = (contactId: string) =>
  void window.dispatchEvent(new CustomEvent(FOCUS_NOTE_COMPOSER_EVENT, { detail: { contactId } }))

/** What can be done with the selection. */
export const actionsProvider: PaletteProvider = {
  id: 'actions',
  label: 'Actions',
  priority: 85,
  modes: ['global'],
  query(text, { selection }) {
    const query = text.trim().toLowerCase()
    const verbs = VERBS.flatMap(({ intentFor, ...verb }) => {
      const intent = intentFor(selection)
      return intent ? [{ ...verb, intent }] : []
    })
    return byScore(verbs, verb => scoreFor(verb, query)).map(({ score, entry: { id, ...verb } }) => ({
      ...verb,
      id: `actions:${id}`,
      providerId: 'actions',
      group: 'Actions',
      score,
    }))
  },
}

export function scoreFor({ title, keywords }: Pick<Verb, 'title' | 'keywords'>, query: string): number {
  if (!query) return 0.5
  const name = title.toLowerCase()
  if (name === query) return 1
  if (name.startsWith(query)) return 0.95
  if (name.split(/\s+/).some(word => word.startsWith(query))) return 0.85
  if (keywords.some(keyword => keyword.startsWith(query))) return 0.75
  if (name.includes(query)) return 0.5
  return keywords.some(keyword => keyword.includes(query)) ? 0.4 : 0
}
