import { expect, test, vi } from 'vitest'
import type { SnoozeTarget } from '../../shell-signals/snooze-target.ts'
import type { CommandIntent } from './command-intent.ts'
import { dispatchIntent } from './dispatch-intent.ts'

const UNTIL = new Date('2026-03-10T09:00:00Z')
const MAIL: SnoozeTarget = { entityType: 'email', entityId: 'm', sourceTitle: 'Hello', sourcePreview: null }

/** What was called and said, in order. */
async function run(
  intent: CommandIntent,
  { target = null, works = true }: { target?: SnoozeTarget | null; works?: boolean } = {},
) {
  const calls: unknown[][] = []
  const note =
    (name: string) =>
    (...values: unknown[]) =>
      void calls.push([name, ...values])
  const act =
    (name: string) =>
    async (...values: unknown[]) => {
      calls.push([name, ...values])
      return works
    }
  dispatchIntent(intent, {
    router: { push: note('push'), replace: note('replace') },
    closePalette: note('close'),
    openMode: note('mode'),
    snoozeTarget: target,
    actions: {
      mail: act('mail'),
      snoozeMail: act('snoozeMail'),
      createSnooze: act('createSnooze'),
      rescheduleSnooze: act('rescheduleSnooze'),
    },
    notify: { success: note('success'), error: note('error') },
  })
  await vi.waitFor(() => {})
  return calls
}

test('the palette closes before the router navigates', async () => {
  expect(await run({ kind: 'navigate', to: '/dashboard/feed' })).toEqual([['close'], ['push', '/dashboard/feed']])
  expect(await run({ kind: 'open-mode', mode: 'snooze' })).toEqual([['mode', 'snooze']])
})

test('a failed archive shows an error', async () => {
  const archive: CommandIntent = { kind: 'local-mutation', op: 'mail.archive', input: { messageId: 'm' } }
  expect(await run(archive)).toEqual([['close'], ['mail', 'mail.archive', 'm']])
  expect((await run(archive, { works: false })).at(-1)).toEqual(['error', 'Could not archive this mail. Try again.'])
})

test('snooze-select runs the action for its target', async () => {
  // The cut would fall into the last character.
  const contextText = 'x'.repeat(1999)
  const snooze: CommandIntent = { kind: 'snooze-select', until: UNTIL, contextText: `${contextText}😀` }
  expect(await run(snooze, { target: MAIL })).toEqual([
    ['close'],
    ['snoozeMail', 'm', UNTIL, contextText],
    ['success', 'Snoozed.'],
  ])
  expect(await run(snooze, { target: { ...MAIL, existingSnoozeId: 's' } })).toEqual([
    ['close'],
    ['rescheduleSnooze', 's', UNTIL],
  ])
  expect(await run(snooze, { target: { ...MAIL, entityType: 'task' }, works: false })).toEqual([
    ['close'],
    ['createSnooze', { entityType: 'task', entityId: 'm', snoozeUntil: UNTIL, contextText, sourceTitle: 'Hello' }],
    ['error', 'Could not snooze this. Try again.'],
  ])
  expect(await run(snooze, { target: MAIL, works: false })).toContainEqual([
    'error',
    'Could not snooze this mail. Try again.',
  ])
})
