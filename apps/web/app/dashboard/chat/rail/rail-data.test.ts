import type { WorkStep } from '@zenqo/contracts/chat/messages.ts'
import { referenceIdentity, type SemanticReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { expect, test } from 'vitest'
import type { AgentChatTurn } from '../../chat-session/turns.ts'
import { selectMentionedPeople } from './mentioned-people.ts'
import { selectRailWork } from './rail-work.ts'
import { selectReferencedObjects } from './referenced-objects.ts'
import { createRailTurnsSelector } from './use-rail-turns.ts'

const ask = (id: string): AgentChatTurn => ({ id, role: 'user', text: id, toolParts: [], workSteps: [] })
const answer = (fields: Partial<AgentChatTurn>): AgentChatTurn => ({ ...ask('answer'), role: 'assistant', ...fields })
const naming = (text: string, ...references: SemanticReference[]) =>
  answer({ text, semanticReferences: { references } })
const contact = (contactId: string, name: string) => ({ kind: 'contact', contactId, name }) as const
const step = (label: string, kind?: string): WorkStep => ({ id: label, label, state: 'done', ...(kind && { kind }) })
const tool = (toolName: string, output: unknown) => ({ toolCallId: toolName, toolName, output })

test('people come newest first and once, a namesake is the new person, and the unnamed are left out', () => {
  const [ann, otherAnn, bo] = [contact('1', 'Ann Lee'), contact('2', 'Ann Lee'), contact('3', 'Bo Berg')]
  const people = selectMentionedPeople([
    naming('Bo Berg knows Ann Lee.', ann, bo, contact('4', 'Cy Dahl')),
    naming('Ann Lee and Bo Berg.', ann, otherAnn, bo),
    { ...naming('Di Eck', contact('5', 'Di Eck')), streaming: true },
  ])
  expect(people.map(referenceIdentity)).toEqual(['contact:2', 'contact:3', 'contact:1'])
})

test('objects come from well-formed tool results, and references overrule a company search', () => {
  const companies = [{ global_company_id: 'c', company_name: 'Tide' }, { globalCompanyId: 'd', companyName: ' ' }, 7]
  const toolParts = [
    tool('query_companies', { ok: true, data: { companies } }),
    tool('get_calendar', { events: [{ id: 'e', title: 'Old' }] }),
    tool('get_meeting_brief', { event: { id: 'e', title: 'New' } }),
    tool('list_tasks', { tasks: 'none' }),
  ]
  const titles = (turn: AgentChatTurn) => selectReferencedObjects([turn]).map(object => object.title)
  expect(titles(answer({ toolParts }))).toEqual(['New', 'Tide'])
  expect(
    titles({ ...naming('See Berth Club.', { kind: 'group', groupId: 'g', name: 'Berth Club' }), toolParts }),
  ).toEqual(['Berth Club', 'New'])
})

test.for<[string | null, string[], string[], boolean]>([
  [null, ['third'], ['q1'], true],
  ['a1', ['plan', 'read', 'done again'], [], false],
  ['q2', ['third'], ['q1'], true],
])('reading %s shows the steps %j', ([reading, steps, earlier, live]) => {
  const workSteps = [
    step('done', 'answered'),
    step('read'),
    step('read'),
    step('plan', 'plan'),
    step('done again', 'answered'),
  ]
  const turns = [
    ask('q1'),
    answer({ id: 'a1', workSteps }),
    ask('q2'),
    ask('q3'),
    answer({ workSteps: [step('third')], streaming: true }),
  ]
  expect(selectRailWork(turns, reading)).toMatchObject({
    steps: steps.map(label => ({ label })),
    earlier: earlier.map(id => ({ ask: { id } })),
    live,
  })
})

test('a streamed word does not render the rail, but a new step does', () => {
  const select = createRailTurnsSelector()
  const stream = (text: string, ...workSteps: WorkStep[]) =>
    select({ messages: [answer({ text, workSteps, streaming: true })] })
  const first = stream('One', step('read'))
  expect(stream('One two', step('read'))).toBe(first)
  expect(stream('One two', step('read'), step('write'))).not.toBe(first)
})
