import { expect, test } from 'vitest'
import { canonicalPath, isShellPath, parseHref } from './location.ts'

test.each([
  ['/dashboard/', '/dashboard/home'],
  ['/dashboard', '/dashboard/home'],
  ['/dashboard/tasks', '/dashboard/reminders'],
  ['/dashboard/tasks/x', '/dashboard/tasks/x'],
  ['/dashboard/documents/abc/', '/dashboard/files/abc'],
  ['/', '/'],
])('canonicalPath maps %s to %s', (path, canonical) => expect(canonicalPath(path)).toBe(canonical))

test('isShellPath is false for a page of the website', () => {
  expect(isShellPath('/dashboard/settings/integrations')).toBe(true)
  expect(isShellPath('/dashboard/settings/integrations/mcp/servers')).toBe(false)
  expect(isShellPath('/dashboards')).toBe(false)
})

test.each([
  ['/dashboard/tasks?a=1#b', { isLocal: true, path: '/dashboard/reminders', search: '?a=1', hash: '#b' }],
  ['?split=news', { isLocal: true, path: '/dashboard/inbox', search: '?split=news' }],
  ['https://elsewhere.example/dashboard', { isLocal: false, path: '/dashboard' }],
  ['mailto:ada@example.com', { isLocal: false }],
  ['javascript:alert(1)', null],
  ['https://', null],
])('parseHref reads %s', (href, target) => {
  const parsed = parseHref(href, 'app://zenqo/dashboard/inbox')
  if (target) expect(parsed).toMatchObject(target)
  else expect(parsed).toBeNull()
})
