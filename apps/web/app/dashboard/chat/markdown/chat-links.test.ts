import { expect, test } from 'vitest'
import { toolPart } from '../cards/testing/fixtures.ts'
import { chatLinkSpans, safeChatHref } from './chat-links.ts'
import { foldPilledProfileLines } from './profile-lines.ts'
import { chatSourceLinks } from './source-links.ts'
import { stripAddresses } from './strip-addresses.ts'

const ofLength = (length: number) => 'https://a.org/'.padEnd(length, 'x')

test.each([
  ['See https://a.org/x.', 'https://a.org/x'],
  ['(see https://a.org/wiki/A_(b)).', 'https://a.org/wiki/A_(b)'],
  ['**https://a.org:8080**', 'https://a.org:8080'],
  ['at linkedin.com/in/ada-l/, today', 'https://www.linkedin.com/in/ada-l/'],
  ['https://uk.linkedin.com/in/ada', 'https://uk.linkedin.com/in/ada'],
  [ofLength(2048), ofLength(2048)],
])('finds the link in %.40s', (text, url) => {
  expect(chatLinkSpans(text).map(span => span.url)).toEqual([url])
})

test.each([
  'https://a.org@evil.org',
  'https://a.org\\.evil.org',
  'https://a.org/\u200dx',
  'https://xn--80ak6aa92e.com',
  'https://аpple.com',
  'https://intranet/x',
  'https://linkedin.com.evil.org',
  'https://myzenqo.example',
  'evil-linkedin.com/in/ada',
  ofLength(2049),
])('does not link %.40s', text => {
  expect(chatLinkSpans(text)).toEqual([])
})

test.each(['javascript:alert(1)//https://a.org', '/dashboard/home', 'mailto:a@a.org', 'https://a.org/x.', ''])(
  'a markdown link to "%s" gets no anchor',
  href => expect(safeChatHref(href)).toBeNull(),
)

test('a line that repeats a chipped profile is dropped, unless it is the only mention', () => {
  const url = 'https://www.linkedin.com/in/ada'
  const people = [{ kind: 'external', name: 'Ada Lovelace', profileUrl: url } as const]
  const other = '- https://www.linkedin.com/in/bob'
  expect(foldPilledProfileLines(`Meet Ada Lovelace.\n\n- (linkedin.com/in/ADA/).\n${other}`, people)).toBe(
    `Meet Ada Lovelace.\n\n${other}`,
  )
  expect(foldPilledProfileLines(`Found one:\n${url}`, people)).toBe(`Found one:\n${url}`)
})

test.each([
  ['(see https://a.org/x) fast. Edit .env', '(see) fast. Edit .env'],
  ['It grew (https://a.org/x), says https://b.org.', 'It grew, says.'],
  ['A [report](https://a.org/A_(b)) and [https://b.org](https://b.org) agree', 'A report and agree'],
  ['- one  two\n  - https://a.org nested\n- <https://b.org>\n- last', '- one  two\n  - nested\n- last'],
  [
    'Run `curl https://a.org`\n```\n  get(https://a.org) ;\n```\nhttps://a.org',
    'Run `curl https://a.org`\n```\n  get(https://a.org) ;\n```',
  ],
])('stripAddresses(%j)', (text, stripped) => {
  expect(stripAddresses(text)).toBe(stripped)
})

test('at most three outside sources are shown, in the order in which the text cites them', () => {
  const urls = ['uncited.org', 'www.linkedin.com', 'lnkd.in', 'nas.local', 'u:p@c.org', 'www.b.org', 'a.org', 'z.org']
  const lookup = toolPart('web_lookup', { claims: [null, ...urls.map(host => ({ url: `https://${host}/` }))] })
  const text = 'One https://a.org/ and two https://www.b.org/.'
  const { links } = chatSourceLinks(text, [lookup, lookup])
  expect(links.map(link => link.host)).toEqual(['a.org', 'b.org', 'uncited.org'])
  expect(chatSourceLinks(text, [{ ...lookup, state: 'output-error' }])).toEqual({ text, links: [] })
})
