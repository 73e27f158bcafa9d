import { acquisitionKey } from '@zenqo/local-db/replication/slices/acquisition-key.ts'
import { expect, test } from 'vitest'
import { invitationAvailability, type InvitationRow } from './invitation-availability.ts'
import { describeDesktopUpdate, learn, NOTHING_KNOWN } from './update-entry.ts'

const covered = (fresh = true) => ({
  acquisition: acquisitionKey('member_invite_occupancy', { kind: 'current' }),
  value: { rows: 1, complete: true, next: null },
  fresh,
})
const sent = (...slots: number[]) => slots.map(slot => ({ slot, state: 'sent' }))

test.each<[string, InvitationRow, number | null]>([
  ['nobody is invited', { taken: [], coverage: [covered()] }, 2],
  ['one is', { taken: sent(2), coverage: [covered()] }, 1],
  ['two are', { taken: sent(1, 2), coverage: [covered()] }, 0],
  ['two have one place', { taken: sent(1, 1), coverage: [covered()] }, null],
  ['a place is unheard of', { taken: sent(3), coverage: [covered()] }, null],
  ['not all are known', { taken: [], coverage: [] }, null],
  ['what is known is old', { taken: [], coverage: [covered(false)] }, null],
])('invitations left when %s', (_, row, left) => expect(invitationAvailability(row)).toBe(left))

test('a check that finds nothing ends in "Updated", and one that failed can be repeated', () => {
  const status = (phase: 'idle' | 'checking' | 'ready') => ({ phase, currentVersion: '1', availableVersion: null })
  const idle = learn(NOTHING_KNOWN, status('idle'))
  const checking = learn(idle, status('checking'))
  const done = learn(checking, status('idle'))
  expect([idle, checking, done, learn(done, status('ready'))].map(known => describeDesktopUpdate(known).label)).toEqual(
    [null, 'Checking', 'Updated', 'Update'],
  )
  expect(describeDesktopUpdate({ ...NOTHING_KNOWN, bridgeError: true })).toMatchObject({
    label: 'Failed',
    disabled: false,
  })
})
