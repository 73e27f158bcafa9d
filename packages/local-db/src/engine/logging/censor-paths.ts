import { REDACTION_REPLACEMENT } from './redact-text.ts'

const DEEPEST = 6
const anyKey = (depth: number) => '*.'.repeat(depth)
const toDepth = (depth: number, names: string[]) =>
  names.flatMap(name => Array.from({ length: depth + 1 }, (_, level) => anyKey(level) + name))

/** Where personal data and the content of mail stand in a record. `*` is any one key. */
export const REDACTED_PATHS: readonly string[] = [
  ...toDepth(1, ['token', 'accessToken', 'refreshToken', 'access_token', 'refresh_token']),
  ...toDepth(1, ['apiKey', 'api_key', 'password', 'secret']),
  'authorization',
  'cookie',
  'set-cookie',
  ...toDepth(DEEPEST, ['body', 'htmlBody', 'html_body', 'plainBody', 'plain_body', 'snippet', 'subject']),
  ...toDepth(DEEPEST, ['firstName', 'lastName', 'fullName', 'first_name', 'last_name', 'full_name']),
  ...toDepth(DEEPEST, ['email', 'from', 'to', 'cc', 'bcc', 'recipients', 'phone', 'phone_number']),
  ...toDepth(DEEPEST, ['notes', 'note', 'draftBody', 'draft_body']),
]

interface PathTree {
  ends: boolean
  next: Map<string, PathTree>
}

/** Returns how to copy a record with the values at these paths replaced. */
export function createCensor(paths: readonly string[]) {
  const root: PathTree = { ends: false, next: new Map() }
  for (const path of paths) {
    let tree = root
    for (const key of path.split('.')) {
      const next = tree.next.get(key) ?? { ends: false, next: new Map() }
      tree.next.set(key, next)
      tree = next
    }
    tree.ends = true
  }
  return (fields: object) => censorEntries(fields, [root])
}

function censorEntries(value: object, trees: readonly PathTree[]): Record<string, unknown> {
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, censor(key, inner, trees)]))
}

function censor(key: string, value: unknown, trees: readonly PathTree[]): unknown {
  const matching = trees.flatMap(({ next }) => [next.get(key), next.get('*')].filter(tree => tree !== undefined))
  if (matching.some(tree => tree.ends)) return REDACTION_REPLACEMENT
  if (matching.length === 0 || typeof value !== 'object' || value === null || value instanceof Date) return value
  if (Array.isArray(value)) return value.map((element, index) => censor(String(index), element, matching))
  return censorEntries(value, matching)
}
