/*
 * Generates the sample rows around reminders: tasks, a note on a contact, the snoozes of one task
 * and of that note, and the records of the wakes. Ids come from one random source derived from the
 * seed, and times are counted from `now`, so the order in which rows are built decides which id
 * each gets. Tasks and note are yielded ahead of the snoozes that point to them.
 */
import { contactNotes } from '@zenqo/local-db/schema/tables/notes-and-tasks/notes.ts'
import { snoozedItems } from '@zenqo/local-db/schema/tables/notes-and-tasks/snoozed-items.ts'
import { tasks } from '@zenqo/local-db/schema/tables/notes-and-tasks/tasks.ts'
import { rowsOf, type TableRows } from '../../sample/table-rows.ts'
import { asText, DAY_MS, HOUR_MS, startOfDay } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample, type World } from '../../sample/world/world.ts'
import { type Wake, wakeRecords } from './wakes.ts'

const NOTE = 'Wants to hear from us again once the budget is approved.'

/** Tasks that wait, repeat, were cancelled or are snoozed; a snoozed note; and a wake for each form of the row's menu. */
function* reminderRows({ seed, now, owner, close }: World): Generator<TableRows> {
  const random = createRandom(`${seed} reminders`)
  // The remainder keeps the index within a short list: with five people it is 2, with two it is 0.
  // The list must hold at least one person, since the remainder by zero is no index.
  const person = close[2 % close.length]!
  // Counts from the start of today, so `at(1, 10)` is ten hours into tomorrow and `at(3)` nine
  // hours into the third day from now.
  const at = (days: number, hour = 9) => startOfDay(now) + days * DAY_MS + hour * HOUR_MS
  const createdAt = asText(now - 3 * DAY_MS)
  // Called once for each row, because every call draws a new id.
  const row = () => ({
    id: random.uuid(),
    user_id: owner.userId,
    workspace_id: owner.workspaceId,
    created_at: createdAt,
    updated_at: createdAt,
  })
  const task = (title: string, status = 'todo', rule: string | null = null) => ({
    ...row(),
    title,
    status,
    recurrence_rule: rule,
  })

  // Held in a constant because its snooze below repeats its id and title.
  const snoozedTask = task('Compare the two cable quotes')
  yield rowsOf(tasks, [
    task(`Signed order from ${person.company.name}`, 'waiting'),
    task('Answer of the harbour master on the night works', 'waiting'),
    task('Order brochures for the fair', 'cancelled'),
    task('Send the weekly pipeline note', 'todo', 'FREQ=WEEKLY;BYDAY=FR'),
    snoozedTask,
  ])
  const note = { ...row(), contact_id: person.id, content: NOTE, content_plain: NOTE }
  yield rowsOf(contactNotes, [note])
  yield rowsOf(snoozedItems, [
    {
      ...row(),
      entity_type: 'task',
      entity_id: snoozedTask.id,
      snooze_until: asText(at(3)),
      source_title: snoozedTask.title,
      source_preview: null,
    },
    {
      ...row(),
      entity_type: 'contact_note',
      entity_id: note.id,
      snooze_until: asText(at(6)),
      source_title: person.name,
      source_preview: NOTE,
    },
  ])

  // `more` is spread last and so wins over the defaults: the morning briefing ends up with the
  // kind 'instruction', set by 'Qiro' and repeated every day, but keeps `completable` false.
  const wake = (title: string, time: number, more: Partial<Wake>): Wake => ({
    id: random.uuid(),
    kind: 'reminder',
    at: new Date(time).toISOString(),
    title,
    preview: null,
    setBy: 'you',
    repeat: null,
    watchUntil: null,
    completable: false,
    ...more,
  })
  // A function, so that each wake made from it has its own `instructionId`. That id is drawn
  // before the wake's own, as arguments are evaluated before the call.
  const instruction = () => ({ kind: 'instruction', setBy: 'Qiro' as const, instructionId: random.uuid() })
  const wakes = [
    wake(`Ring ${person.firstName} back`, at(1, 10), { completable: true, preview: 'About the berth schedule' }),
    wake('Morning briefing', at(1, 7), { ...instruction(), repeat: 'Every day' }),
    wake('Check whether the tender was published', at(2), instruction()),
    wake('Look through new connections', at(4, 16), { completable: true, repeat: 'Every week' }),
  ]
  // Each wake is stored under its own id, which is also part of its value.
  yield wakeRecords.rows(wakes.map(each => [each.id, each]))
}

export default defineSample(reminderRows)
