/*
 * Checks `admitEvent` for the browser as sender: two events that pass and seven that are refused,
 * each for one exact reason.
 */
import { expect, test } from 'vitest'
import { admitEvent } from './admit-event.ts'

const member = { surface: 'mac', member_kind: 'member' }

// `toString` and `constructor` exist on every plain object, so these rows fail if a lookup ever
// stops using a `Map`. An undefined value counts as absent, a null one does not.
test.each([
  ['app:screen_view', { ...member, screen: 'inbox', $session_id: undefined }, undefined],
  ['$pageview', { surface: 'web' }, undefined],
  ['toString', member, 'unlisted_event'],
  ['qiro:ask_submit', member, 'wrong_sender'],
  ['app:screen_view', { ...member, constructor: 'Ann' }, 'unlisted_property:constructor'],
  ['app:screen_view', { ...member, screen: null }, 'unlisted_value:screen'],
  ['$pageview', {}, 'missing_surface'],
  ['app:session_start', { surface: 'mac' }, 'not_a_member'],
  ['$pageview', { surface: 'web', member_kind: 'company' }, 'not_a_member'],
])('%s with %j is refused for: %s', (event, props, reason) => {
  const admission = admitEvent('browser', event, props)
  expect(admission.ok ? undefined : admission.reason).toBe(reason)
})
