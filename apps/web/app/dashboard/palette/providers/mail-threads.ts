import { labels, snippetText, str } from '@zenqo/local-db/display/read-fields.ts'
import { threadHref } from '../../navigation/mail-address.ts'
import { searchedThreads } from '../../search/searched-tables.ts'
import { createEntityProvider } from './entity-provider.ts'
import { shorten } from './shorten.ts'

const NO_SUBJECT = '(no subject)'
const MAX_PARTICIPANTS = 3

export const threadsProvider = createEntityProvider({
  id: 'threads',
  label: 'Threads',
  priority: 70,
  searched: searchedThreads,
  limit: 6,
  toItem(row) {
    const snippet = shorten(snippetText(str(row, 'snippet')) ?? '')
    const subtitle = snippet || labels(row, 'participants').slice(0, MAX_PARTICIPANTS).join(', ')
    return {
      title: str(row, 'subject_normalized')?.trim() || NO_SUBJECT,
      ...(subtitle && { subtitle }),
      icon: 'Inbox01',
      intent: { kind: 'navigate', to: threadHref(String(row['id'])) },
    }
  },
})
