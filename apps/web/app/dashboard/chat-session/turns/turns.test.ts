/*
 * Checks the way from streamed and saved messages to turns, and what is derived from those turns:
 * wire text, visible tool calls, error codes, one-line summaries and the outcome of a group fill.
 * turnOf builds a turn through uiMessageToTurn, whereas call makes a bare tool part for functions
 * that take one directly.
 */
import { expect, test } from 'vitest'
import { settleGroupFillTurn } from '../group-fill/settle-group-fill.ts'
import { canonicalToTurns } from '../history/canonical-to-turns.ts'
import { uuidOf } from '../testing/fixtures.ts'
import { actionErrorForToolPart } from '../tool-errors.ts'
import type { ChatToolPart } from '../turns.ts'
import { uiMessageToTurn, type StreamedPart } from './streamed-message.ts'
import { mergeAssistant, withoutRecoveredToolErrors } from './turn-list.ts'
import { summariseToolResult, toWireMessage } from './wire-message.ts'

/**
 * Every snapshot has the id 'm' and is marked as streaming, so mergeAssistant takes two of them
 * for the same answer.
 */
const turnOf = (...parts: StreamedPart[]) => uiMessageToTurn({ id: 'm', role: 'assistant', parts }, true)
const text = (words: string): StreamedPart => ({ type: 'text', text: words })
/**
 * The state is 'output-available' even for an output with an error, so a failure has to be
 * recognized from the output itself.
 */
const tool = (name: string, toolCallId: string, output: unknown): StreamedPart => ({
  type: `tool-${name}`,
  toolCallId,
  state: 'output-available',
  output,
})
/**
 * Carries no ready-made `error`, so actionErrorForToolPart has to classify the fields given.
 */
const call = (toolName: string, fields: Partial<ChatToolPart>): ChatToolPart => ({
  toolCallId: 'c',
  toolName,
  ...fields,
})

test('a snapshot keeps the text after the plan, the latest form of each step, and only safe files', () => {
  // Used in the files part and again in the tool's output, so the same file arrives twice and must
  // appear once.
  const file = { name: 'Report.PDF', bytes: 5 }
  const turn = turnOf(
    text('Thinking'),
    { type: 'data-work-step', data: { id: 'a', state: 'active' } },
    { type: 'data-work-step', data: { id: 'p', kind: 'plan' } },
    text('One'),
    { type: 'data-work-step', data: { id: 'a', state: 'done' } },
    {
      type: 'data-files',
      data: {
        files: [
          { ...file, id: uuidOf(1) },
          { id: uuidOf(2), name: '../a.pdf', bytes: 5 },
        ],
      },
    },
    tool('make_file', 'c', { ...file, fileId: uuidOf(1) }),
    text('Two'),
  )
  // Step a keeps its first place although its final form arrives after p.
  expect(turn.workSteps).toMatchObject([{ id: 'a', state: 'done' }, { id: 'p' }])
  // The name with a path in it is dropped, and the media type is filled in although the input has
  // none.
  expect(turn.files).toEqual([{ ...file, id: uuidOf(1), mediaType: 'application/pdf' }])
  // 'Thinking' stands before the plan step and is missing here; the tool and the file follow the
  // text as bracketed lines.
  expect(toWireMessage(turn).content).toBe('One\n\nTwo\n[make_file: result]\n[files: Report.PDF]')
})

test('a streamed word leaves the tool parts of the answer the same objects', () => {
  const first = mergeAssistant([], turnOf(tool('take_action', 'c', { kind: 'approval' }), text('A')))
  // This snapshot has newly built tool parts, so the identity check below passes only if merging
  // hands back the earlier ones.
  const second = mergeAssistant(first, turnOf(tool('take_action', 'c', { kind: 'approval' }), text('A b')))
  expect(second.map(turn => turn.text)).toEqual(['A b'])
  expect(second[0]?.toolParts).toBe(first[0]?.toolParts)
})

test('a failed call is hidden only when the same tool succeeds later', () => {
  const turn = turnOf(
    tool('a', '1', { error: 'x' }),
    tool('b', '2', { error: 'x' }),
    tool('a', '3', {}),
    tool('a', '4', { error: 'x' }),
  )
  // Call 1 is made good by call 3. Call 2 has no later call of its tool, and call 4 fails after
  // the success, so both stay.
  expect(withoutRecoveredToolErrors([turn])[0]?.toolParts.map(part => part.toolCallId)).toEqual(['2', '3', '4'])
})

// HTTP 503 points to a lost connection only when the tool name has a connector prefix. "Unexpected
// error 4010" matches neither the whole word "expected" nor 401. In the last row `ok: true`
// outweighs the error text.
test.each([
  ['notion__search_pages', { errorText: 'HTTP 503' }, 'CONNECTOR_UNAVAILABLE'],
  ['list_tasks', { errorText: 'HTTP 503' }, 'TOOL_FAILED'],
  ['list_tasks', { errorText: 'Unexpected error 4010' }, 'TOOL_FAILED'],
  ['list_tasks', { errorText: 'Expected a string' }, 'INVALID_TOOL_INPUT'],
  ['list_tasks', { output: { ok: false, error: { message: 1, code: 'RATE_LIMIT' } } }, 'RATE_LIMITED'],
  ['list_tasks', { output: { error: 'status 401' } }, 'AUTH_FAILED'],
  ['list_tasks', { output: { ok: true, error: 'timeout' } }, undefined],
])('%s with %j is classified as %s', (toolName, fields, code) => {
  expect(actionErrorForToolPart(call(toolName, fields))?.code).toBe(code)
})

/**
 * The fence pattern asks for exactly 18 hexadecimal digits, which the repeated 'a' satisfies.
 */
const FENCE = `«zenqo-untrusted-${'a'.repeat(18)}»`
const fenced = (revision: string) => ({
  untrusted: true,
  fence: FENCE,
  data: `${FENCE}\n${JSON.stringify({ selectedSource: { kind: 'feed_event', id: uuidOf(1), revision } })}\n${FENCE}`,
})

// The two fenced rows differ only in the milliseconds. The schema demands three decimals, so the
// second names no source and falls back to 'result'. In the title `%#` prints the row's index in
// place of the long output.
test.each([
  [{ contacts: [1, 2] }, '2 contacts'],
  [fenced('2026-01-05T09:00:00.000Z'), `feed_event event_id=${uuidOf(1)} revision=2026-01-05T09:00:00.000Z`],
  [fenced('2026-01-05T09:00:00Z'), 'result'],
  [
    {
      version: 1,
      kind: 'outbound_draft',
      revision: 2,
      recipients: { to: [{ label: 'Ann', secondary: 'a@b.c' }, { label: 'Bo' }] },
    },
    'draft draft_id=unknown draft_revision=2 channel=unknown to=Ann <a@b.c>, Bo status=draft',
  ],
])('a tool result is summarized in one line (%#)', (output, summary) => {
  expect(summariseToolResult(call('search_feed', { output }))).toBe(summary)
})

test('a saved question carries its stop reason, its running answer and its recording', () => {
  const question = { id: 'q', role: 'user', content: 'Hello' } as const
  // The first recording loses the peak that isn't a number and takes the question's text as its
  // transcript. The second question has an unknown stop reason and an image as its input.
  const [voice, picture, running] = canonicalToTurns([
    { ...question, turn: { state: 'stopped', reason: 'busy' }, inputs: [{ id: 'i', peaks: [1, 'x'] }] },
    { ...question, turn: { state: 'stopped', reason: 'new' }, inputs: [{ id: 'i', peaks: [], mime: 'image/png' }] },
    { ...question, turn: { state: 'running' } },
  ])
  expect(voice).toMatchObject({ stop: 'busy', voice: { inputId: 'i', peaks: [1], transcript: 'Hello' } })
  const plain = { id: 'q', role: 'user', text: 'Hello', toolParts: [], workSteps: [] }
  // toEqual also proves what is absent: no stop for the unknown reason and no voice for the image.
  expect(picture).toEqual({ ...plain, inputIds: ['i'] })
  expect(running).toEqual({ ...plain, openWork: { state: 'open' } })
})

// No output at all leaves the fill held, as does an approval still pending. In the last row one
// failed item in a receipt outweighs the pending output beside it.
test.each([
  [[], 'held'],
  [[{ kind: 'mutation_receipt', status: 'applied' }], 'completed'],
  [[{}, { kind: 'approval', status: 'pending' }], 'held'],
  [[{ pending: true }, { kind: 'mutation_receipt', items: [{ status: 'failed' }] }], 'failed'],
])('a group fill whose tools gave %j is %s', (outputs, status) => {
  const parts = outputs.map(output => call('take_action', { state: 'output-available', output }))
  expect(settleGroupFillTurn(parts).status).toBe(status)
})
