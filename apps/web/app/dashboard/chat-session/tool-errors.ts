/*
 * Turns a failed tool call into an ActionError with a title, a sentence, a code and a retry hint.
 * actionErrorForToolPart decides whether the call failed; classifiedError then lowercases the raw
 * text and tries the connector pattern, the error classes and a general fallback, in that order.
 * The patterns are written in lower case and depend on that step.
 */
import { record } from '@zenqo/contracts/json.ts'
import { isConnectorTool, isReplaySafeReadTool } from './replay-safety.ts'
import type { ActionError, ChatToolPart } from './turns.ts'

/**
 * The word boundaries keep a longer number such as 4010 from passing as 401.
 */
const CONNECTOR_DOWN =
  /connect deadline|fetch failed|econnrefused|socket hang up|network|unreachable|unauthor|forbidden|\b(50[234]|40[13])\b/

/** The first pattern that matches decides. */
const ERROR_CLASSES: { code: string; pattern: RegExp; message: (label: string) => string }[] = [
  {
    code: 'TIMEOUT',
    pattern: /timeout|timed out|deadline|abort/,
    message: label => `${label} did not respond before the request timed out.`,
  },
  {
    code: 'INVALID_TOOL_INPUT',
    // A whole word, or "unexpected error" would blame the request.
    pattern: /invalid tool input|validation|required|\bexpected\b|invalid_type|too_small/,
    message: label => `The request did not match ${label}'s required input.`,
  },
  {
    code: 'RATE_LIMITED',
    pattern: /rate.limit|too many requests|429/,
    message: label => `${label} was temporarily rate-limited.`,
  },
  {
    code: 'NOT_FOUND',
    pattern: /not found|profile_not_found|404/,
    message: label => `${label} could not find the requested record.`,
  },
  {
    code: 'AUTH_FAILED',
    pattern: /unauthor|forbidden|no_session|\b40[13]\b/,
    message: label => `${label} could not use the connected account.`,
  },
]

const capitalize = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** "Search contacts" for `search_contacts`, "Notion Search pages" for `notion__search_pages`. */
export function toolLabel(toolName: string): string {
  // Other tools get an empty connector, whose leading space the outer trim removes.
  const [connector = '', action = ''] = isConnectorTool(toolName) ? toolName.split('__') : ['', toolName]
  return `${capitalize(connector)} ${capitalize(action.replaceAll(/[_-]/g, ' ').trim())}`.trim()
}

export function rawErrorText(value: unknown): string {
  const fields = record(value)
  // The first string wins, so `{ message: 1, code: 'RATE_LIMIT' }` yields 'RATE_LIMIT'.
  return [value, fields?.message, fields?.code].find(text => typeof text === 'string') ?? ''
}

/** Turns a tool's raw error into a sentence for the user. The raw text itself is never shown. */
export function classifiedError(toolName: string, value: unknown): Pick<ActionError, 'message' | 'code'> {
  const text = rawErrorText(value).toLowerCase()
  const label = toolLabel(toolName)
  // Has to come before ERROR_CLASSES, which would report a connector's "connect deadline" as
  // TIMEOUT and its 401 as AUTH_FAILED instead of asking the user to reconnect.
  if (isConnectorTool(toolName) && CONNECTOR_DOWN.test(text)) {
    const connector = capitalize(toolName.split('__')[0] ?? '') || label
    return {
      message: `${connector} isn't connected right now — reconnect it in Settings → Integrations.`,
      code: 'CONNECTOR_UNAVAILABLE',
    }
  }
  const known = ERROR_CLASSES.find(({ pattern }) => pattern.test(text))
  if (known) return { message: known.message(label), code: known.code }
  return { message: `${label} returned an error before it completed.`, code: 'TOOL_FAILED' }
}

/** The failure of a tool call, whether the call threw or its output reports an error. */
export function actionErrorForToolPart(part: ChatToolPart): ActionError | undefined {
  // Parts built by toolPartOf already carry their error, which is reused as it is.
  if (part.error) return part.error
  const { ok, error } = record(part.output) ?? {}
  // Without `ok`, a string error is enough. With it, the output must say false and give an error,
  // so `{ ok: true, error: 'timeout' }` is no failure.
  const reportsError = ok === undefined ? typeof error === 'string' : ok === false && error != null
  if (part.state !== 'output-error' && !part.errorText && !reportsError) return undefined
  // An error inside the output takes precedence over errorText as the text to classify.
  return {
    version: 1,
    kind: 'action_error',
    action: part.toolName,
    title: `${toolLabel(part.toolName)} failed`,
    ...classifiedError(part.toolName, error ?? part.errorText),
    retry: isReplaySafeReadTool(part.toolName) ? 'safe' : 'unsafe',
  }
}
