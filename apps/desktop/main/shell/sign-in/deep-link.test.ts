/*
 * Pins down which links parseDeepLink accepts and what it makes of them, then lists near misses
 * that must yield null.
 */
import { expect, test } from 'vitest'
import { parseDeepLink } from './deep-link.ts'

/**
 * Five characters 18 times and four more make 94, the exact length that a claim token must have.
 */
const TOKEN = 'aB3_-'.repeat(18) + 'zzzz'

test.each([
  ['zenqo://open', { kind: 'open' }],
  [`zenqo://jobs/claim?token=${TOKEN}`, { kind: 'job-claim', token: TOKEN }],
  ['zenqo://auth?nonce=a%20b', { kind: 'session', nonce: 'a b' }],
  [
    'zenqo://auth?error=not-invited&attemptId=attempt-1',
    { kind: 'refusal', reason: 'not-invited', attemptId: 'attempt-1' },
  ],
  ['zenqo://oauth/connected?provider=slack&success=1', { kind: 'oauth', provider: 'slack', ok: true }],
  ['zenqo://oauth/connected?provider=mcp&error=denied', { kind: 'oauth', provider: 'mcp', ok: false, error: 'denied' }],
])('%s', (link, parsed) => {
  expect(parseDeepLink(link)).toEqual(parsed)
})

// Most of these differ from a good link in one detail: a token one character too long or too
// short, a line break at the end, swapped parameters, an extra one. "a+b" fails because a plus is
// read as a space, which would be written "%20".
test.each([
  'zenqo://open/',
  'zenqo://open?x=1',
  `zenqo://jobs/claim?token=${TOKEN}z`,
  `zenqo://jobs/claim?token=${TOKEN.slice(1)}`,
  `zenqo://jobs/claim?token=${TOKEN}\n`,
  `zenqo://auth?nonce=${'a'.repeat(4096)}`,
  'zenqo://auth?nonce=a+b',
  'zenqo://auth?nonce=',
  'zenqo://auth?nonce=a&x=1',
  'zenqo://auth?nonce=a#b',
  'zenqo://auth?attemptId=attempt-1&error=error',
  'zenqo://auth?error=because&attemptId=attempt-1',
  'zenqo://auth?error=error&attemptId=a%20b',
  'zenqo://oauth/connected?provider=github&success=1',
  'zenqo://oauth/connected?provider=slack',
  'zenqo://oauth/connected?success=1&provider=slack',
  'zenqo://oauth/connected?provider=slack&success=1&error=denied',
  'zenqo://oauth/connected?provider=slack&success=1#',
  `zenqo://oauth/connected?provider=slack&error=${'e'.repeat(65)}`,
  'zenqo://elsewhere',
  'https://zenqo.example/open',
])('%s says nothing', link => {
  expect(parseDeepLink(link)).toBeNull()
})
