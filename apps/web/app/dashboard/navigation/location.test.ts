import { expect, test } from 'vitest'
import { canonicalPath, isShellPath, parseHref } from './location.ts'

test.each([
  ['/dashboard/', '/dashboard/home'],
  ['/dashboard', '/dashboard/home'],
  ['/dashboard/tasks', '/dashboard/reminders'],
  ['/dashboard/tasks/x', '/dashboard/tasks/x'],
  ['/dashboard/documents/abc/', '/dashboard/files/abc'],
  ['/', '/'],
])('%s is %s', (path, canonical) => expect(canonicalPath(path)).toBe(canonical))

test('what the website shows is no page of the dashboard', () => {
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
])('%s leads to a known place, or nowhere', (href, target) => {
  const parsed = parseHref(href, 'app://zenqo/dashboard/inbox')
  if (target) expect(parsed).toMatchObject(target)
  else expect(parsed).toBeNull()
})
