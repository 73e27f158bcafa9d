/*
 * Checks the rules of groups that need no rendering: names made from descriptions, count texts and
 * free room, adding a selection, restoring a member and date runs. The clock, the add operation
 * and the account check are passed in as functions, so the tests control time, refusals and scope
 * changes themselves.
 */
import { AddGroupMemberSchema } from '@zenqo/contracts/operations/groups.ts'
import { expect, test } from 'vitest'
import { groupNameFrom } from './create/group-name.ts'
import type { GroupMember } from './data/member-queries.ts'
import { groupByBucket } from './detail/group-by-bucket.ts'
import { restoreInput } from './detail/member-display.ts'
import { groupPageCount, groupRowCount } from './list/count-copy.ts'
import { addSelection, roomIn } from './picker/selection.ts'

// In the last case the emoji takes two UTF-16 units, so a cut at 80 would split it; the name ends
// after the 79 letters instead.
test.each([
  ['Title: Founders in Berlin I met at events.', 'Founders in Berlin I met'],
  ['“Climbing partners”', 'Climbing partners'],
  ['**Angels**\n  # in Oslo!?', 'Angels in Oslo'],
  ['card 4242424242424242 holders', 'card holders'],
  [' . ! ; ', 'New group'],
  ['é'.repeat(90), 'é'.repeat(80)],
  [`${'é'.repeat(79)}😀`, 'é'.repeat(79)],
])('the description %j names the group %j', (description, name) => {
  expect(groupNameFrom(description)).toBe(name)
})

// The last three columns are the row text, the page text and the room left. Unknown counts give 0
// room, a group of 21 with a limit of 20 gives 0 and not -1, and no limit gives Infinity.
test.each([
  [null, null, 20, 'Checking members', 'Checking members', 0],
  [0, 0, 20, 'No one yet', 'No one yet', 20],
  [18, 18, 20, '18 of 20', '18 of 20 people', 2],
  [21, 21, 20, '21 of 20', '21 of 20 people', 0],
  [1, 1, null, '1 person', '1 person', Infinity],
  [1200, 1199, null, '1,200 members', '1,200 people', Infinity],
])('%s members, %s of them people, limit %s', (memberCount, displayablePeopleCount, memberLimit, ...expected) => {
  const group = { memberCount, displayablePeopleCount, memberLimit }
  expect([groupRowCount(group), groupPageCount(group), roomIn(group)]).toEqual(expected)
})

// Ann was added elsewhere meanwhile, under another id.
test.each([
  ['a refusal', { memberIds: ['m-bo'], error: 'Full' }],
  ['a change of account', null],
])('adding stops after %s', async (_, outcome) => {
  const tried: string[] = []
  const added: string[] = []
  // `push` returns the new length, so the third call, for cy, is the refused one, and di is never
  // tried. Ann counts as added, but her returned id isn't the proposed one, so `memberIds` holds
  // only `m-bo`.
  const result = await addSelection(new Map(['ann', 'bo', 'cy', 'di'].map(id => [id, `m-${id}`])), {
    addMember: async (id, memberId) =>
      tried.push(id) === 3
        ? { ok: false, code: 'CONFLICT', message: 'Full' }
        : { ok: true, data: { id: id === 'ann' ? 'other' : memberId } },
    onAdded: id => added.push(id),
    isCurrent: () => outcome !== null || tried.length < 3,
  })
  // Cy is refused in both cases, but after a change of account the result is null and the error
  // isn't reported.
  expect({ result, tried, added }).toEqual({ result: outcome, tried: ['ann', 'bo', 'cy'], added: ['ann', 'bo'] })
})

test('the operation accepts a removed member that has null fields', () => {
  const member = { memberId: crypto.randomUUID(), memberType: 'domain', memberDomain: 'a.example' }
  const nulls = { contactId: null, companyId: null, memberEmail: null }
  // The parse would throw if the null fields were passed on, since the operation refuses them.
  const input = restoreInput({ ...member, ...nulls } as GroupMember, crypto.randomUUID())
  expect(AddGroupMemberSchema.parse(input)).toMatchObject({ id: member.memberId, domain: 'a.example' })
})

test('a pinned event stands under its own date, which may then come twice', () => {
  // The clock stands at noon on the 20th, so an event from ten days earlier still falls in the
  // same month.
  const now = Date.UTC(2026, 0, 20, 12)
  const items = [10, 0, 0, 10].map((days, index) => ({
    isPinned: index === 0,
    timestamp: new Date(now - days * 864e5),
  }))
  const buckets = groupByBucket(items, 'UTC', () => now).map(({ label, items }) => `${label}: ${items.length}`)
  // Merging by label would give two buckets of two. Only neighbours are joined, so the first and
  // last events stay apart.
  expect(buckets).toEqual(['This month: 1', 'Today: 2', 'This month: 1'])
})
