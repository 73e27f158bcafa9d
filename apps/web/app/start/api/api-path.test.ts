import { expect, test } from 'vitest'
import { toApiPath } from './api-path.ts'

test.each([
  ['/api/people?x=1#y', '/api/people?x=1'],
  ['https://zenqo.example/api/people', '/api/people'],
  ['app://zenqo/api/people', '/api/people'],
  ['https://elsewhere.example/api/people', null],
  ['https://auth.zenqo.example/api/people', null],
  ['/api', null],
  ['/apis/people', null],
  ['http://[', null],
])('%s is the host’s call %s', (address, path) => {
  expect(toApiPath(address, 'app://zenqo/dashboard/home')).toBe(path)
})
