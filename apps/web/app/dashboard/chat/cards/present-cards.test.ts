/*
 * Checks first which card a tool's raw output is read as, then which cards a whole turn shows and
 * in what order. The outputs are plain objects, as they come from a tool, so malformed ones can be
 * tested too.
 */
import { expect, test } from 'vitest'
import { presentToolResultCards } from './present-cards.ts'
import { draftOf, toolPart } from './testing/fixtures.ts'
import { readToolResult } from './tool-result.ts'

const SURFACE = { canDispatchUserTurn: true }
const SLOTS = { slots: [{ id: '1', label: 'Monday' }] }
/**
 * A complete job; one row below breaks it with an unknown `expected`.
 */
const JOB = { pending: true, jobId: '1', jobKind: 'k', summary: 's', landing: 'chat', expected: 'seconds' }

// The last column is an error code for failures, otherwise the kind of result, and undefined where
// no card appears. A small difference can decide: the ref "ab12" is read, "AB12" is not.
test.each([
  ['search_contacts', { contacts: [] }, undefined],
  ['search_contacts', { needsDevice: true }, 'NEEDS_DEVICE'],
  ['search_contacts', { error: 'unexpected error' }, 'TOOL_FAILED'],
  ['search_contacts', JOB, 'pending_job'],
  ['search_contacts', { ...JOB, expected: 'never' }, undefined],
  ['search_contacts', { kind: 'draft_edit_conflict' }, undefined],
  ['refresh_contact_intel', { status: 'failed' }, 'PROFILE_HYDRATION_FAILED'],
  ['errand', { started: true, errand: { ref: 'ab12', title: 'Book' } }, 'errand'],
  ['errand', { started: true, errand: { ref: 'AB12', title: 'Book' } }, undefined],
  ['find_slots', { slots: [] }, undefined],
  ['take_action', { kind: 'missing_decision' }, undefined],
  ['remember', { kind: 'mutation_receipt' }, 'UNSUPPORTED_RESULT'],
  ['remember', null, undefined],
])('%s with %j shows %s', (toolName, output, shown) => {
  const result = readToolResult(toolPart(toolName, output))
  expect(result?.kind === 'failure' ? result.error.code : result?.kind).toBe(shown)
})

test('a failed progress report, and slots that cannot be booked, show no card', () => {
  const parts = [toolPart('report_work', { error: 'x' }), toolPart('find_slots', SLOTS)]
  expect(presentToolResultCards(parts, SURFACE).map(card => card.part)).toEqual([parts[1]])
  expect(presentToolResultCards(parts, { canDispatchUserTurn: false })).toEqual([])
})

test('a draft shows once, at its first position, in its newest revision; a failed one keeps its own card', () => {
  const revision = (revision: number) => toolPart('take_action', draftOf({ revision }))
  const slots = toolPart('find_slots', SLOTS)
  const conflict = toolPart('take_action', { kind: 'draft_edit_conflict', currentDraft: draftOf({ revision: 3 }) })
  const failed = { ...revision(4), errorText: 'timeout' }
  const cards = presentToolResultCards([revision(1), slots, conflict, revision(2), failed], SURFACE)
  // The conflict carries revision 3, so it takes the place of revision 1, and the later revision 2
  // is ignored. The failed part is read as a failure without a draft, so it gets its own key.
  expect(cards.map(card => card.part)).toEqual([conflict, slots, failed])
})
