/**
 * Describes which values a property may hold, as plain data that `valid` interprets. The constants
 * and `oneOf` build the rules, and the event table attaches them to property names. A new kind
 * needs a case in `valid`.
 */
export type ValueRule =
  | { kind: 'enum'; values: readonly string[] }
  | { kind: 'pattern'; pattern: RegExp; max: number }
  | { kind: 'count' | 'boolean' | 'url' }

const MAX_URL_LENGTH = 2048

export const oneOf = (values: readonly string[]): ValueRule => ({ kind: 'enum', values })
const matching = (pattern: RegExp, max: number): ValueRule => ({ kind: 'pattern', pattern, max })

export const COUNT: ValueRule = { kind: 'count' }
export const BOOLEAN: ValueRule = { kind: 'boolean' }
/**
 * Bounds the length only, so a bare path such as `/app` passes as well.
 */
export const URL_TEXT: ValueRule = { kind: 'url' }
/** A release number or a build hash. */
export const APP_VERSION = matching(/^(?:\d+(?:\.\d+){0,3}|[0-9a-f]{12})$/, 24)
export const SESSION_ID = matching(/^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i, 36)
/**
 * One to six parts joined by single separators: `chat.send_message` has three and passes,
 * `chat..send` fails.
 */
export const ACTION = matching(/^[a-z][a-z0-9]*(?:[._-][a-z0-9]+){0,5}$/i, 80)
export const ERROR_CODE = matching(/^[a-z]\w{0,47}$/i, 48)

export function valid(rule: ValueRule, value: unknown): boolean {
  switch (rule.kind) {
    case 'enum':
      return typeof value === 'string' && rule.values.includes(value)
    case 'pattern':
      // The length is tested first, so an overlong text never reaches the pattern.
      return typeof value === 'string' && value.length <= rule.max && rule.pattern.test(value)
    case 'count':
      return isCount(value)
    case 'boolean':
      return typeof value === 'boolean'
    case 'url':
      return typeof value === 'string' && value.length <= MAX_URL_LENGTH
  }
}

/**
 * Zero and fractions such as 12.5 pass; negative numbers, `NaN` and `Infinity` do not.
 */
export const isCount = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0
