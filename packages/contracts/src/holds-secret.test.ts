import { expect, test } from 'vitest'
import { holdsSecret } from './holds-secret.ts'

test.each([
  'Her password is hunter2',
  'The password for the guest wifi was crane',
  'Verification code, sent by text: 482913',
  'pin=4821',
  'Gate code at the back 4471',
  `sk_live_${'a1'.repeat(8)}`,
  `AKIA${'A1'.repeat(8)}`,
  `ghp_${'a1'.repeat(10)}`,
  `xoxb-${'12'.repeat(6)}`,
  ['-----BEGIN ENCRYPTED', 'PRIVATE KEY-----'].join(' '),
  'api key: abcdefghijkl',
  'See https://ann:crane@port.example/files.',
  'port.example/in?reset_pass%77ord=x',
  'www.port.example#one+time+code=123456',
  'https://port.example/token/abcdefghijk1',
  'IBAN DE89 3704 0044 0532 0130 00',
  'DE89370400440532013000',
  'Card 4242 4242-4242 4242',
  '4111 1111 1111 1111 12/27',
  '3782-822463-10005',
  'a'.repeat(40),
])('holdsSecret flags %s', text => expect(holdsSecret(text)).toBe(true))

test.each([
  'Forgot her password twice. Call on +44 20 7946 0123.',
  'The dress code is casual',
  'Card 4242 4242 4242 4241',
  'Order 4242 4242 4242',
  'Mobile 0049 151 2345 6787 or +86 138 0013 8010',
  'Postal code: 75011',
  'de89 3704 0044 0532 0130 00',
  `https://port.example/${'a'.repeat(50)}/4242424242424242?q=%E0%A4%A`,
  'https://port.example/token/documentation',
  'http://[broken',
])('holdsSecret passes %s', text => expect(holdsSecret(text)).toBe(false))
