/*
 * Builds the sample tasks from a table of titles, with due days counted from today and people
 * drawn from the close ones. Every entry is written as an open task, and the first fourteen a
 * second time as done. The position in the table matters: it selects the description, the sort
 * order, whether a person is mentioned and whether there is a done copy.
 */
import { tasks } from '@zenqo/local-db/schema/tables/notes-and-tasks/tasks.ts'
import { rowsOf, type TableRows } from '../../sample/table-rows.ts'
import { asText, DAY_MS, HOUR_MS, startOfDay } from '../../sample/world/moments.ts'
import type { Owner } from '../../sample/world/owner.ts'
import type { Person } from '../../sample/world/people.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'

/**
 * Days count from today: 0 is today, -1 is overdue since yesterday, and null has no due time.
 * `{first}` and `{company}` are filled from the person drawn for the task.
 */
const TASKS: [title: string, dueInDays: number | null, priority: 'none' | 'low' | 'medium' | 'high' | 'urgent'][] = [
  ['Send {first} the berth plan', 0, 'high'],
  ['Call {first} about the permit', 0, 'urgent'],
  ['Ask {first} how the first week went', 0, 'none'],
  ['Read the tender from {company}', 1, 'medium'],
  ['Write three lines for the introduction to {first}', 1, 'none'],
  ['Prepare numbers for the investor update', 2, 'high'],
  ['Book the train to Hamburg', 2, 'low'],
  ['Invite {first} to the workshop', 3, 'none'],
  ['Check the risk table with {first}', 4, 'medium'],
  ['Choose a present for the team in Lisbon', 6, 'low'],
  ['Send {company} the order number', -1, 'high'],
  ['Thank {first} for the reference', -2, 'none'],
  ['Renew the visitor card for gate 3', -5, 'medium'],
  ['Follow up with {company} after the summer', 30, 'none'],
  ['Find the book about cranes', null, 'low'],
  ['Ask {first} about electricians', null, 'none'],
  ['Plan the visit of the team from {company}', 9, 'none'],
  ['Send {first} photos of the quay', 5, 'low'],
]

/** By the index of the task. */
const DESCRIPTIONS: Readonly<Record<number, string>> = {
  0: 'The version with the second transformer.\nPromised at the site walk.',
  3: 'Pages 12 to 19 matter. The rest is the same as last year.',
  5: 'Berths connected, hours under load, and what is left of the round.',
}

/** Each task once open, and most of them once more as done in the past weeks. */
function taskRows(seed: string, owner: Owner, now: number, people: readonly Person[]): TableRows {
  const random = createRandom(`${seed} tasks`)
  const write = (index: number, isDone: boolean) => {
    const [title, dueInDays, priority] = TASKS[index]!
    // Drawn for each row, even where the title names nobody, so the open and the done copy of a
    // task can be about different people.
    const person = random.pick(people)
    const dueAt = dueInDays === null ? null : startOfDay(now) + dueInDays * DAY_MS + 17 * HOUR_MS
    const doneAt = now - random.integer(1, 40) * DAY_MS
    // Counted back from the completion for a done task, so that it is created before it is
    // completed, and from `now` for an open one.
    const createdAt = asText((isDone ? doneAt : now) - random.integer(2, 9) * DAY_MS)
    const isAboutPerson = /\{\w+\}/.test(title)
    // Every other task with `{first}` mentions the person in full, the rest use the plain first
    // name. For index 0, 'Send {first} the berth plan', this is 5; -1 stands for no mention.
    const mentionAt = index % 2 === 0 ? title.indexOf('{first}') : -1
    // The mention starts where the placeholder stood. Its length has one more for the '@': a name
    // of 7 characters gives 8.
    const mention = { contactId: person.id, name: person.name, offset: mentionAt, length: person.name.length + 1 }
    // A done task gets its completion time as its due time too, so it never looks late. The sort
    // order falls from 18 for the first entry to 1 for the last.
    return {
      id: random.uuid(),
      user_id: owner.userId,
      workspace_id: owner.workspaceId,
      title: title
        .replace('{first}', mentionAt < 0 ? person.firstName : `@${person.name}`)
        .replace('{company}', person.company.name),
      mentions: mentionAt < 0 ? [] : [mention],
      description: DESCRIPTIONS[index] ?? null,
      priority,
      due_at: dueAt === null ? null : asText(isDone ? doneAt : dueAt),
      unified_contact_id: isAboutPerson ? person.id : null,
      company_id: title.includes('{company}') ? person.company.id : null,
      sort_order: TASKS.length - index,
      created_at: createdAt,
      ...(isDone
        ? { status: 'completed', completed: true, completed_at: asText(doneAt), updated_at: asText(doneAt) }
        : { updated_at: createdAt }),
    }
  }
  // Gives 18 open and 14 done rows. The open ones are written first, and changing that order would
  // change what each row draws from the random source.
  return rowsOf(tasks, [
    ...TASKS.map((_, index) => write(index, false)),
    ...TASKS.slice(0, 14).map((_, index) => write(index, true)),
  ])
}

export default defineSample(({ seed, owner, now, close }) => [taskRows(seed, owner, now, close)])
