import { sql } from '@zenqo/local-db/schema/sql.ts'
import { asText } from '../../../../sample/world/moments.ts'
import { type Contact, findContacts } from '../lookup/people.ts'
import { findEmails, findEvents, findGroups, findTasks } from '../lookup/work.ts'
import type { Play } from '../play.ts'
import type { LiveTurn } from '../turn.ts'

/** Plays on "show" and its exact name, so that a state of the chat can be seen. It names real rows and really changes them. */
export interface Scene extends Omit<Play<LiveTurn>, 'plan'> {
  name: string
}

export const scene = (name: string, answer: Scene['answer']): Scene => ({ name, answer })

/** Ends a scene that the data has no rows for. */
export class MissingRowsError extends Error {}

/** The item at `index`, going round when there are fewer. */
export function pick<Item>(items: readonly Item[], index = 0): Item {
  const item = items[index % items.length]
  if (item === undefined) throw new MissingRowsError()
  return item
}

/** Real rows for a scene to name. */
export async function castOf(turn: LiveTurn) {
  const { contacts } = await findContacts(turn, sql`c.primary_email IS NOT NULL AND c.current_company_gid IS NOT NULL`)
  return {
    people: contacts as (Contact & { email: string })[],
    emails: (
      await findEmails(turn, sql`m.folder = 'inbox' AND m.conversation_id IS NOT NULL AND m.in_reply_to IS NULL`)
    ).emails,
    events: (await findEvents(turn, sql`e.start_time > ${asText(turn.now)} AND NOT e.is_all_day`)).events,
    tasks: (await findTasks(turn, sql`TRUE`)).tasks,
    groups: await findGroups(turn, sql`g.type = 'manual'`),
  }
}

/** Adds a card for each output of `take_action`. */
export function showCards(turn: LiveTurn, ...outputs: unknown[]) {
  for (const output of outputs) turn.toolResult('take_action', { output })
}
