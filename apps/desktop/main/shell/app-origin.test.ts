import { expect, test } from 'vitest'
import { isAppPage } from './app-origin.ts'

test.each([
  ['app://zenqo', true],
  ['app://zenqo/dashboard?tab=all#top', true],
  ['app://zenqo:80/', false],
  ['app://zenqo.example/', false],
  ['app://someone@zenqo/', false],
  ['https://zenqo/', false],
  ['https://www.linkedin.com/feed/', false],
  ['', false],
])('%s', (address, isOurs) => expect(isAppPage(address)).toBe(isOurs))
