import { expect, test } from 'vitest'
import { buildRouteTable, matchRoute } from './route-table.ts'

const page = (name: string) => Object.assign(() => null, { displayName: name })
const paths = ['settings/[[...slug]]', 'home', 'files/[id]', 'files', 'files/new', 'docs/[...path]']
const table = buildRouteTable(Object.fromEntries(paths.map(path => [path, page(path)])))

test.each([
  ['home', 'home', {}],
  ['home/x', null, {}],
  ['files', 'files', {}],
  ['files/f1', 'files/[id]', { id: 'f1' }],
  ['files/new', 'files/new', {}],
  ['Files', null, {}],
  ['settings', 'settings/[[...slug]]', {}],
  ['settings/account/invites', 'settings/[[...slug]]', { slug: ['account', 'invites'] }],
  ['docs', null, {}],
  ['docs/a/b', 'docs/[...path]', { path: ['a', 'b'] }],
])('%s matches %s', (path, name, params) => {
  const match = matchRoute(table, path.split('/'))
  expect(match && { name: match.Component.displayName, params: match.params }).toEqual(name && { name, params })
})
