import { expect, test } from 'vitest'
import { resolveSettingsPath } from './settings-paths.ts'

const resolve = (path: string, vault: boolean) => resolveSettingsPath(path ? path.split('/') : [], vault)

test.each([
  ['', false, 'profile', null, null],
  ['account/invites', false, 'account', 'account/invites', null],
  ['workspace', false, 'account', 'account/workspace', 'account/workspace'],
  ['agent/memory', true, 'profile', null, 'profile'],
  ['vault', false, 'profile', null, 'profile'],
  ['vault', true, 'vault', null, null],
  ['agent', true, 'vault', null, 'vault'],
])('"%s" with vault %s is the section %s', (path, vault, section, subpage, redirect) => {
  expect(resolve(path, vault)).toEqual({ section, subpage, redirect })
})

test.each(['Profile', 'trusted/card', 'account/invites/more', 'vault/sites', 'integrations/mcp', 'constructor'])(
  '"%s" is no page',
  path => expect(resolve(path, true)).toBeNull(),
)
