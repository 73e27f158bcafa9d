import type { ChatActionPartOf } from '@zenqo/contracts/chat/action-part.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { findOne } from '../lookup/people.ts'
import { findGroups } from '../lookup/work.ts'
import { rule } from '../play.ts'
import type { Turn } from '../turn.ts'
import { capitalised, plain } from '../wording.ts'

export const PAGES = ['inbox', 'feed', 'calendar', 'tasks', 'people', 'companies', 'groups', 'chat']
const OTHER_NAMES: Record<string, string> = { mail: 'inbox', reminders: 'tasks', network: 'people', contacts: 'people' }

export const navigation = (page: string, label: string, entityId?: string): ChatActionPartOf<'navigation'> => ({
  version: 1,
  kind: 'navigation',
  page,
  label,
  ...(entityId && { entityId }),
})

export const open = rule(/^(?:open|go to) (?:the |my )?(.+)/i, 'Open it', async (turn, words) => {
  const destination = await findDestination(turn, words)
  if (!destination) return
  await turn.tool('take_action', { action: 'navigate' }, `Opening ${destination.label}`, async () => destination)
  await turn.say(`Here is ${plain(destination.label)}.`)
})

async function findDestination(turn: Turn, words: string) {
  const name = words.toLowerCase()
  const page = PAGES.find(known => known === name || known === OTHER_NAMES[name])
  if (page) return navigation(page, capitalised(name))
  const [group] = await findGroups(turn, sql`lower(g.name) = ${name.replace(/^group | group$/, '')}`)
  if (group) return navigation('groups', group.name, group.id)
  const contact = await findOne(turn, words)
  return contact && navigation('profile', contact.fullName, contact.id)
}
