import { decodeParameter, isCredentialParameter } from './credential-names.ts'

export const REDACTION_REPLACEMENT = '[redacted]'

const MAXIMUM_TEXT_LENGTH = 200_000
/** How many addresses inside addresses are opened. */
const MAXIMUM_NESTING = 8

// Each pattern moves on past what it has read, so that the time stays in proportion to the text.
const URL_SPAN = /(?:(?<![a-z0-9+.-])[a-z][a-z0-9+.-]{0,31}:\/\/|\/|\?(?=[a-z0-9_%.[\]-]{1,64}=))[^\s"'<>`]+/gi
const USER_PASSWORD = /^([a-z][a-z0-9+.-]*:\/\/[^/?#@\s:]*:)[^/?#@\s]+(?=@)/i
const PARAMETER = /(^|[&;])([^=&;]+)=([^&;]*)/g
/** A match without the group is no token, and only moves the search on. */
const JSON_WEB_TOKEN = /\beyJ[\w-]{4,}(\.[\w-]{4,}\.[\w-]*)?/g
const BEARER = /\b(Bearer\s+)[\w.~+/=-]{8,}/gi
/** "Basic" is also an English word: what follows must look encoded. */
const BASIC = /\b(Basic\s+)(?=[a-z]*[0-9+/=])[\w.~+/=-]{8,}/gi
const CREDENTIAL_HEADER = /(?<![\w-])(cookie|set-cookie|proxy-authorization|authorization)(\s*:\s*)(?!["'])[^\r\n]*/gi
const CREDENTIAL_WORD =
  /token|secret|password|passwd|api[_-]?key|private[_-]?key|client[_-]?state|code[_-]?verifier|authorization|cookie|credentials?|nonce|ticket|jwt/
const VALUE = /"(?:\\.|[^"\\\r\n])*"|"[^"\r\n]*"|'(?:\\.|[^'\\\r\n])*'|'[^'\r\n]*'|[^\s"'&,;}[\]]+/
const CREDENTIAL_ASSIGNMENT = new RegExp(
  String.raw`(?<![\w.-])((["']?)[\w.-]{0,64}(?:${CREDENTIAL_WORD.source})\2\s*[:=]\s*)(${VALUE.source})`,
  'gi',
)

/** Replaces what reads like a credential in free text: in addresses, headers, assignments and on its own. */
export function redactCredentialText(text: string) {
  return redact(text, 0)
}

function redact(text: string, nesting: number): string {
  const cut = text.length > MAXIMUM_TEXT_LENGTH ? `${text.slice(0, MAXIMUM_TEXT_LENGTH)}[truncated]` : text
  return cut
    .replace(URL_SPAN, span => redactUrl(span, nesting))
    .replace(JSON_WEB_TOKEN, (match, rest?: string) => (rest === undefined ? match : REDACTION_REPLACEMENT))
    .replace(BEARER, `$1${REDACTION_REPLACEMENT}`)
    .replace(BASIC, `$1${REDACTION_REPLACEMENT}`)
    .replace(CREDENTIAL_HEADER, `$1$2${REDACTION_REPLACEMENT}`)
    .replace(CREDENTIAL_ASSIGNMENT, (match: string, key: string, _quote: string, value: string) => {
      // Only the scheme: BEARER and BASIC have already dealt with the credential after it.
      if (/^(bearer|basic)$/i.test(value)) return match
      const quote = /^["']/.exec(value)?.[0] ?? ''
      return `${key}${quote}${REDACTION_REPLACEMENT}${quote}`
    })
}

function redactUrl(span: string, nesting: number) {
  const [, beforeFragment = '', fragment] = /^([^#]*)(?:#(.*))?$/s.exec(span) ?? []
  const [, path = '', query] = /^([^?]*)(?:\?(.*))?$/s.exec(beforeFragment) ?? []
  return [
    path.replace(USER_PASSWORD, `$1${REDACTION_REPLACEMENT}`),
    query === undefined ? '' : `?${redactParameters(query, nesting)}`,
    fragment === undefined ? '' : `#${redactParameters(fragment, nesting)}`,
  ].join('')
}

const redactParameters = (text: string, nesting: number) =>
  text.replace(PARAMETER, (_match, start: string, key: string, value: string) => {
    const shown = isCredentialParameter(key) ? REDACTION_REPLACEMENT : redactNestedValue(value, nesting)
    return `${start}${key}=${shown}`
  })

/** A parameter can carry another address, with credentials of its own. */
function redactNestedValue(value: string, nesting: number) {
  if (!value.includes('%') || nesting === MAXIMUM_NESTING) return value
  const decoded = decodeParameter(value)
  if (decoded === null || !/[?#=]/.test(decoded)) return value
  const redacted = redact(decoded, nesting + 1)
  return redacted === decoded ? value : encodeURIComponent(redacted)
}
