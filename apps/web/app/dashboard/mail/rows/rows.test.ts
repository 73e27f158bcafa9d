import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { listPreview } from './list-preview.ts'
import { arrangeActions, type InboxRowAction, runRowAction } from './row-action.ts'
import { NO_SELECTION, planBarAction, type Selection, toggleRow } from './selection.ts'

vi.mock('sonner', () => ({ toast: { error: vi.fn() } }))

const action = (key: string, more: Partial<InboxRowAction> = {}): InboxRowAction => ({
  key,
  label: key,
  icon: 'action.add',
  onClick() {},
  ...more,
})

test.each([
  ['Re: Re: Hello', 'Hello!', false],
  ['Hello  there', 'FWD : hello there', false],
  ['Hello', '   ', false],
  ['Hello', 'Hello world', true],
  ['Hello', 'Hellothere', true],
  ['Hello', 'Hello – мир', true],
  ['RE:', '…', true],
])('under the subject %j, the preview %j is shown: %s', (subject, preview, isShown) => {
  expect(listPreview(subject, preview)).toBe(isShown ? preview : null)
})

test.each([
  ['archive trash read star', 'archive read trash', 'star'],
  ['done:1 archive trash read star', 'done:1 archive read', 'trash star'],
  ['delete', 'delete', ''],
])('of the actions "%s", "%s" get buttons and "%s" go into the menu', (all, ...expected) => {
  const { buttons, overflow } = arrangeActions(all.split(' ').map(key => action(key)))
  expect([buttons, overflow].map(actions => actions.map(({ key }) => key).join(' '))).toEqual(expected)
})

test.each([
  [{ label: 'Mark read' }, 'Couldn’t mark read.'],
  [{ label: 'Done', isLabelNoVerb: true }, 'Couldn’t complete that action.'],
])('a failed action %j is reported, and Retry runs it again', async (naming, title) => {
  const onClick = vi.fn().mockResolvedValueOnce({ ok: false, code: 'CONFLICT' })
  await runRowAction(action('read', { ...naming, onClick }))
  const [shown, options] = vi.mocked(toast.error).mock.lastCall!
  expect([shown, options?.description]).toEqual([title, expect.stringContaining('changed somewhere else')])
  ;(options!.action as unknown as { onClick(): void }).onClick()
  expect(onClick).toHaveBeenCalledTimes(2)
})

// A capital letter is a shift-click; z is not in the list.
test.each([
  ['d B', 'dbc'],
  ['C', 'c'],
  ['z C', 'zc'],
  ['a D A', 'abcd'],
  ['a b a', 'b'],
])('the clicks "%s" tick %s', (clicks, ticked) => {
  const click = (last: Selection, id: string) => toggleRow(last, [...'abcd'], id.toLowerCase(), id !== id.toLowerCase())
  expect([...clicks.split(' ').reduce(click, NO_SELECTION).selected].join('')).toBe(ticked)
})

test('a bar action sets a state instead of toggling it, and is refused when any row lacks it', () => {
  const set = vi.fn()
  const resolve = (id: string) => (id === 'gone' ? [] : [action('read', { label: 'Mark unread', set })])
  const markRead = { key: 'read', label: 'Mark read', state: true }
  expect(planBarAction(markRead, new Set(['a', 'gone']), resolve)).toBeNull()

  const [planned] = planBarAction(markRead, new Set(['a']), resolve)!
  void planned!.onClick()
  expect([planned!.label, set.mock.calls]).toEqual(['Mark read', [[true]]])
})
