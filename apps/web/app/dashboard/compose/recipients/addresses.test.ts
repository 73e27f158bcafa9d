/*
 * Checks how readRecipients splits typed or pasted text into chips and leftover words. Each row
 * gives the text, the expected chips and the expected rest, both in order of appearance. All rows
 * share one chosen recipient, which is passed in at the end.
 */
import { expect, test } from 'vitest'
import { readRecipients } from './addresses.ts'

const A = { email: 'a@x.example' }
const B = { email: 'b@x.example' }

// An address in brackets takes the last name before it, a bare one takes none. A comma stays
// within a name if a single word stands beside it: "Love, Ada, Li, Bo" is two people, while "Ada
// Love, Bo Li, Cy Day" is three.
test.each([
  ['Ada L <ADA@x.example>', [{ name: 'Ada L', email: 'ada@x.example' }], []],
  ['a@x.example; word, A@X.example,taken@x.example', [A], ['word']],
  ['Ann <ann>', [], ['Ann <ann>']],
  ['a@x.example zoe', [A], ['zoe']],
  ['a@x.example and Bo <b@x.example>', [A, B], []],
  ['Love King, Ada M <a@x.example>; b@x.example', [{ ...A, name: 'Ada M' }, B], ['Love King']],
  ['a@x.example, Ada Love\nb@x.example, Bo', [A, B], ['Ada Love', 'Bo']],
  ['To: Ada <a@x.example>', [{ ...A, name: 'Ada' }], ['To']],
  ['a@x.example<mailto:a@x.example>; “b@x.example”\u200b', [A, B], []],
  ['Zoe\tz.x.example\nAda\ta@x.example', [A], ['Zoe z.x.example', 'Ada']],
  ['a@x.example, Zoe Lee,\nb@x.example, Carla', [A, B], ['Zoe Lee', 'Carla']],
  ['"Love, Ada" <a@x.example>; "b@x.example', [{ ...A, name: 'Love, Ada' }, B], []],
  [
    'Love, Ada <a@x.example>; van Dam, Bo <b@x.example>',
    [
      { ...A, name: 'Love, Ada' },
      { ...B, name: 'van Dam, Bo' },
    ],
    [],
  ],
  ['Zoe Lee, Ada Love <a@x.example>', [{ ...A, name: 'Ada Love' }], ['Zoe Lee']],
  ['old@x.example <a@x.example>', [A], []],
  ["'a@x.example' Bo [mailto:b@x.example]", [A, B], []],
  ['Ada Love, Bo Li, Cy Day', [], ['Ada Love', 'Bo Li', 'Cy Day']],
  ['Love, Ada, Li, Bo', [], ['Love, Ada', 'Li, Bo']],
  ['Love, Ada, b@x.example, zoe', [B], ['Love, Ada', 'zoe']],
  ['bo@x,example; a@x.example', [A], ['bo@x,example']],
  [
    'Name\tMail\nAda\ta@x.example\t@ada\nBo\tb@x\nCy\tc @x.example\nZoe\t\t',
    [A],
    ['Name Mail', 'Ada', '@ada', 'Bo b@x', 'Cy c @x.example', 'Zoe'],
  ],
  [
    'Name,E-Mail\n"Love, Ada","a@x.example",Chair\nBo,b@x.example,',
    [A, B],
    ['Name,E-Mail', 'Love, Ada', 'Chair', 'Bo'],
  ],
  ['Zoe Lee, Ada Love <a@x.example>,\nBo <b@x.example>', [A, B], ['Zoe Lee']],
  ['Zoe Lee, Ada Love, b@x.example', [B], ['Zoe Lee', 'Ada Love']],
  ['Zoe\na@x.example', [A], ['Zoe']],
  [
    'Bo Li\n\nbo.li@x.example\n\nBo Day\nbo.lee@x.example',
    [{ email: 'bo.li@x.example' }, { email: 'bo.lee@x.example' }],
    ['Bo Li', 'Bo Day'],
  ],
  ['<a@x.example> <b@x.example>', [A, B], []],
  ['bo@c@x.example', [], ['bo@c@x.example']],
  [' , ', [], []],
])('%j names %j and leaves %j', (text, chips, rest) => {
  expect(readRecipients(text, [{ email: 'Taken@x.example' }])).toMatchObject({ chips, rest })
})
