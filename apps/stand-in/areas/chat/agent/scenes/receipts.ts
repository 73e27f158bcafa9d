import { sql } from '@zenqo/local-db/schema/sql.ts'
import {
  actOnMail,
  addMember,
  addNote,
  type Change,
  createContact,
  createTask,
} from '../../../actions/receipts/changes.ts'
import type { Action } from '../../../actions/receipts/receipts.ts'
import { undoReceipt } from '../../../actions/receipts/undo-receipt.ts'
import { contactEntity, findContacts } from '../lookup/people.ts'
import { apply } from '../rules/acting.ts'
import { addMembersAction } from '../rules/groups.ts'
import { castOf, pick, scene, showCards } from './scene.ts'

/** No such contact exists, so every change to it is refused. */
const ghost = () => ({ type: 'contact', id: crypto.randomUUID(), label: 'A deleted contact' }) as const

const action = (name: string, changes: Change[], options: Partial<Action> = {}): Action => ({
  action: name,
  subject: pick(changes).entity,
  changes,
  ...options,
})

export const receiptScenes = [
  scene('receipts', async turn => {
    const { people, emails, groups } = await castOf(turn)
    const [person, group] = [contactEntity(pick(people)), pick(groups)]
    const applyAndUndo = async (undone: Action) => {
      const { receiptId } = await apply(turn, undone)
      const answer = await turn.server.database.write(transaction =>
        undoReceipt(transaction, turn.account, receiptId, { scope: 'all' }),
      )
      return answer?.receipt
    }
    const isMember = sql`c.id IN (SELECT contact_id FROM contact_list_members WHERE list_id = ${group.id} AND contact_id IS NOT NULL)`
    const present = (await findContacts(turn, isMember, { limit: 1 })).contacts
    const added = (await findContacts(turn, sql`NOT ${isMember}`, { limit: 2 })).contacts
    const members = await addMembersAction(turn, group, [...added, ...present])

    showCards(
      turn,
      await apply(turn, action('note.add', [addNote(person, 'Prefers calls in the morning.')])),
      await apply(
        turn,
        action(
          'mail.archive',
          emails.slice(0, 2).map(email => actOnMail(email, 'archive')),
        ),
      ),
      await apply(
        turn,
        action('task.create', [createTask('Book the room'), createTask('Order the coffee')], { capabilities: [] }),
      ),
      await apply(turn, action('contact.create', [createContact('Noor Vasquez'), { entity: person }])),
      await apply(turn, action('note.add', [addNote(person, 'Sails on weekends.'), addNote(ghost(), 'Lost.')])),
      await applyAndUndo(action('task.create', [createTask('A task that was undone')])),
      await applyAndUndo(action('task.create', [createTask('A task that is too old to undo')], { undoWindowMs: 0 })),
      await apply(turn, action('note.add', [addNote(ghost(), 'Lost.')])),
      await apply(turn, { ...members, changes: [...members.changes, addMember(group.id, ghost())] }),
    )
    await turn.say('These changes were really made, and each Undo really reverses one.')
  }),
]
