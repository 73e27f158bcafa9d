import { decodeLeniently } from './mail/content-id.ts'
import { parseUrl } from './parse-url.ts'

const PASSWORD = '(?:password|passwd|pwd|passphrase|mot de passe)'

const SECRET_PATTERNS = [
  new RegExp(String.raw`\b${PASSWORD}\b\s*(?:is|was|=|:)`, 'i'),
  // One-time codes.
  /\b(?:one[- ]time|verification|security|login|sign[- ]in|access|confirmation|auth|authentication|otp|2fa|sms)\s+(?:code|pin|number|passcode)\b[^\d\r\n]{0,16}\d{4,8}\b/i,
  /\b(?:otp|2fa|pin|passcode|(?<!\b(?:postal|post|zip|area|country)[\s-])code)\s*(?:is|was|:|=)\s*\d{4,8}\b/i,
  // API keys and tokens in published formats.
  /\b[spr]k[-_](?:live|test|proj)?[-_]?[A-Za-z\d]{16,}\b/,
  /\bAKIA[A-Z\d]{16}\b/,
  /\bgh[pousr]_[A-Za-z\d]{20,}\b/,
  /\bxox[abpr]-[A-Za-z\d-]{10,}\b/,
  /-----BEGIN [A-Z\d ]*PRIVATE KEY-----/,
  /\b(?:api[ _-]?key|secret|token|bearer)\b\s*(?:is|=|:)\s*\S{12,}/i,
  // "The password for the router is …"
  new RegExp(String.raw`\b${PASSWORD}\s+(?:for|to|of|on)\s+[^.,;:\r\n]{1,40}?\s*(?:\b(?:is|was)\b|=|:)`, 'i'),
  /\b(?:door|gate|entry|alarm|building|garage|safe|lock(?:box)?)\s+(?:code|pin|combination)\b[^\d\r\n]{0,24}\d{3,8}\b/i,
]

/** An IBAN, and a word too long to be one of any language. Links are full of both, so they are blanked out first. */
const OUTSIDE_LINKS = [/\b[A-Z]{2}\d{2}(?:\s?[A-Z\d]{4}){3,7}(?:\s?[A-Z\d]{1,3})?\b/, /\b\w{40,}\b/]
/** In the groups in which cards print their numbers. A phone number can have as many digits, and pass the same checksum. */
const CARD_CANDIDATE = /(?<![\d+])(?:[2-6]\d{3}(?:[ -]?\d{4}){3}|3[47]\d{2}[ -]?\d{6}[ -]?\d{5})(?!\d)/g

/** The lookbehind keeps a long word from being rescanned from each of its letters. */
const LINK = /(?:https?:\/\/|www\.)\S+|(?<![a-z\d-])(?:[a-z\d-]+\.)+[a-z]{2,}\/\S*/gi
const LINK_TAIL = /[.,;:!?)\]}'"»]+$/
const LINK_SCHEME = /^[a-z][a-z\d+.-]*:\/\//i
const NAME_JOINERS = /[_.+-]+/g
const BARE_TOKEN = /^(?=.*\d)[\w-]{20,}$/

/** Whether a text looks as if it holds a password, a code, a key, a bank account or a card number. */
export function holdsSecret(text: string): boolean {
  if (matchesSecret(text) || text.match(LINK)?.some(linkHoldsSecret)) return true
  const prose = text.replace(LINK, ' ')
  return OUTSIDE_LINKS.some(shape => shape.test(prose)) || (prose.match(CARD_CANDIDATE) ?? []).some(passesLuhn)
}

function linkHoldsSecret(link: string): boolean {
  const text = link.replace(LINK_TAIL, '')
  const url = parseUrl(LINK_SCHEME.test(text) ? text : `https://${text}`)
  if (!url) return false
  const user = decodeLeniently(url.username)
  if (url.password || BARE_TOKEN.test(user) || matchesSecret(user)) return true

  const pairs = [...linkPairs(url.search.slice(1)), ...linkPairs(url.hash.slice(1))]
  if (pairs.some(({ name, value }) => namedSecret(name, value) || matchesSecret(value))) return true

  const segments = url.pathname.split('/').filter(Boolean).map(decodeLeniently)
  return segments.some((segment, index) => {
    const next = segments[index + 1] ?? ''
    return matchesSecret(segment) || (/\d/.test(next) && namedSecret(segment, next))
  })
}

const matchesSecret = (text: string) => SECRET_PATTERNS.some(pattern => pattern.test(text))

/** Reads `api_key=…` as the phrase "api key = …". */
const namedSecret = (name: string, value: string) => matchesSecret(`${name.replace(NAME_JOINERS, ' ')} = ${value}`)

const linkPairs = (part: string) =>
  part
    .split('&')
    .filter(Boolean)
    .map(piece => {
      const [name = '', ...value] = piece.replaceAll('+', ' ').split('=')
      return { name: decodeLeniently(name), value: decodeLeniently(value.join('=')) }
    })

function passesLuhn(candidate: string): boolean {
  const digits = candidate.match(/\d/g) ?? []
  const values = digits.toReversed().map((digit, index) => Number(digit) * (index % 2 === 1 ? 2 : 1))
  return values.reduce((sum, value) => sum + (value > 9 ? value - 9 : value), 0) % 10 === 0
}
