/*
 * Pins down what each kind of answer means for the change that was sent: it is done, is to be
 * tried again, is refused for good, or waits for a newer schema.
 */
import { expect, test } from 'vitest'
import { classifyAnswer } from './classify-answer.ts'

/**
 * Shared by both 426 rows, so that only their code decides between blocked and transient.
 */
const upgrade = { message: 'Update', minimumSchemaVersion: 4, currentSchemaVersion: 4 }

// An empty object counts as the server's own word, but a missing body or plain text doesn't: 404
// and 413 each appear both ways. An empty message is dropped, so 409 falls back to its default
// text.
test.each<[status: number, body: unknown, outcome: object]>([
  [200, { data: { id: 'a' } }, { kind: 'success', data: { id: 'a' } }],
  [200, undefined, { kind: 'success' }],
  [204, undefined, { kind: 'success' }],
  [201, {}, { kind: 'transient', message: 'server 201' }],
  [401, { code: 'AUTH_REQUIRED' }, { kind: 'transient', retryReason: 'AUTH_REQUIRED' }],
  [403, { code: 'AUTH_FORBIDDEN' }, { kind: 'rejected', code: 'AUTH_FORBIDDEN', message: 'auth 403' }],
  [403, {}, { kind: 'transient', message: 'auth 403: unclassified response' }],
  [404, {}, { kind: 'rejected', code: 'NOT_FOUND' }],
  [404, undefined, { kind: 'transient' }],
  [408, {}, { kind: 'transient' }],
  [409, { message: '' }, { kind: 'rejected', code: 'CONFLICT', message: 'optimistic concurrency conflict' }],
  [422, { message: 'x' }, { kind: 'rejected', code: 'VALIDATION' }],
  [425, {}, { kind: 'transient' }],
  [426, { code: 'SCHEMA_UPGRADE_REQUIRED', ...upgrade }, { kind: 'blocked', minimumSchemaVersion: 4 }],
  [426, { code: 'SCHEMA_VERSION_REQUIRED', ...upgrade }, { kind: 'transient' }],
  [429, { code: 'NOT_FOUND' }, { kind: 'transient' }],
  [400, { code: 'NOT_FOUND', message: 'Gone' }, { kind: 'rejected', code: 'NOT_FOUND', message: 'Gone' }],
  [413, {}, { kind: 'rejected', code: 'VALIDATION', message: 'server 413' }],
  [413, 'Too large', { kind: 'transient' }],
  [503, { code: 'VALIDATION' }, { kind: 'transient', message: 'server 503' }],
])('%i %j', (status, body, outcome) => {
  expect(classifyAnswer({ status, body })).toMatchObject(outcome)
})
