import { expect, test } from 'vitest'
import type { ContextPanelView } from '../../rail/views.ts'
import { derivePageContext } from './page-context.ts'

const id = 'abcdef00-0000-4000-8000-000000000001'
const profile: ContextPanelView = { type: 'profile', email: '', contactId: id, source: 'manual' }
const inbox = { version: 1, kind: 'inbox', messageId: id }

test.for<[string, ContextPanelView | null, Record<string, unknown>, object]>([
  ['feed', null, {}, { pageContext: 'home' }],
  ['files', null, {}, {}],
  ['profile/nobody', null, {}, { pageContext: 'profile' }],
  [`groups/${id}`, null, {}, { pageContext: 'groups', pageEntityRef: { kind: 'group', id } }],
  [`groups/${id}`, profile, {}, { pageContext: 'profile', pageEntityRef: { kind: 'contact', id } }],
  ['network', null, { 'network.active-tab': 'contacts' }, { pageContext: 'connections' }],
  [
    'inbox',
    null,
    { 'inbox.selection': { messageId: id } },
    { pageContext: 'inbox', pageEntityRef: { kind: 'message', id }, workingContext: inbox },
  ],
  [
    'inbox',
    null,
    { 'inbox.selection': { messageId: `attention:${id}` } },
    { pageContext: 'inbox', workingContext: { ...inbox, source: 'attention' } },
  ],
  [
    'inbox',
    { type: 'calendar', date: new Date(0), source: 'manual' },
    { 'inbox.selection': { messageId: 'x' } },
    { pageContext: 'calendar' },
  ],
])('a turn from %s says where the user is (%#)', ([path, view, routeState, context]) => {
  expect(derivePageContext(view, `/dashboard/${path}`, routeState)).toEqual(context)
})
