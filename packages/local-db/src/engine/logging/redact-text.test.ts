import { expect, test } from 'vitest'
import { redactCredentialText } from './redact-text.ts'

const JWT = 'eyJhbGciOi.eyJzdWIiOiIx.c2ln'

test.each([
  ['a password in an address', 'at https://ann:pw1@host/x?page=2', 'at https://ann:[redacted]@host/x?page=2'],
  ['query and fragment', '/cb?code=a1&page=2#access_token=b2', '/cb?code=[redacted]&page=2#access_token=[redacted]'],
  ['bracketed and escaped names', '?api%5Fkey[0]=a&x=1', '?api%5Fkey[0]=[redacted]&x=1'],
  [
    'an address inside a parameter',
    `/go?to=${encodeURIComponent('https://h/f?sig=a1&n=1')}`,
    `/go?to=${encodeURIComponent('https://h/f?sig=[redacted]&n=1')}`,
  ],
  ['an escaped value without secrets', '/go?to=https%3a%2f%2fh%3Fn%3D1', '/go?to=https%3a%2f%2fh%3Fn%3D1'],
  ['malformed escapes', '/go?to=%E0%A4%A&n=%', '/go?to=%E0%A4%A&n=%'],
  ['a web token', `got ${JWT}, and eyJshort`, 'got [redacted], and eyJshort'],
  ['a web token after a lookalike', `eyJaaaa-x ${JWT}`, 'eyJaaaa-x [redacted]'],
  ['bearer', 'sent Bearer abcdefgh, not Bearer abc', 'sent Bearer [redacted], not Bearer abc'],
  ['basic', 'Basic YWxhZGRpbjp4 is not Basic knowledge', 'Basic [redacted] is not Basic knowledge'],
  ['headers', 'Set-Cookie: a=1; b=2\nAccept: x\ncookie:', 'Set-Cookie: [redacted]\nAccept: x\ncookie:[redacted]'],
  ['a quoted header value', 'cookie: "a b"', 'cookie:[redacted]'],
  ['a header in JSON', '{"authorization":"Bearer abc","n":1}', '{"authorization":"[redacted]","n":1}'],
  ['JSON', '{"dbPassword": "a\\"b", "tokens": 3}', '{"dbPassword": "[redacted]", "tokens": 3}'],
  ['bare assignments', "api-key=a1, jwt: 'b 2'", "api-key=[redacted], jwt: '[redacted]'"],
  ['a scheme alone', 'x-authorization=Bearer abc', 'x-authorization=Bearer abc'],
  ['a name that is too long', `${'n'.repeat(65)}token=abc`, `${'n'.repeat(65)}token=abc`],
  ['text already redacted', 'token=[redacted]', 'token=[redacted]'],
])('%s', (_what, text, redacted) => {
  expect(redactCredentialText(text)).toBe(redacted)
})

test('long texts are cut, and hostile ones take no time', () => {
  expect(redactCredentialText('a'.repeat(200_000))).toHaveLength(200_000)
  expect(redactCredentialText('a'.repeat(200_001))).toBe(`${'a'.repeat(200_000)}[truncated]`)
  const startedAt = performance.now()
  for (const piece of ['eyJaaaa-', '?a=', '[', '/?[', 'a.', '"', 'Bearer ', 'cookie ', "token='", '?a%3D']) {
    redactCredentialText(`/?x=${piece.repeat(200_000 / piece.length)}%3D=`)
    redactCredentialText(piece.repeat(200_000 / piece.length))
  }
  expect(performance.now() - startedAt).toBeLessThan(10_000)
})
