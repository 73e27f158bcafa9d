import { record } from '@zenqo/contracts/json.ts'
import { redactCredentialText } from '@zenqo/local-db/engine/logging/redact-text.ts'
import { browserEventNames } from '../events/log-events.ts'
import { scrubAnalyticsProperties } from './properties.ts'
import { REDACTED, redactStack, redactTelemetryUrl } from './urls.ts'

export const monitoringEventPaths = [
  'view.url',
  'view.referrer',
  'view.name',
  'view.performance.lcp.resource_url',
  'resource.url',
  'error.message',
  'error.stack',
  'error.resource.url',
]
export const browserLogPaths = ['message', 'error.message', 'error.stack', 'view.url', 'view.referrer', 'http.url']

const URL_PATH = /(?:url|referrer|entry_path)[^.]*$|^view\.name$/
const WEB_URL = /https?:\/\/[^\s<>"')]*/g

/** The before-send hook of a monitoring client: changes the event in place, and returns whether to send it. */
export const redactBeforeSend = (paths: readonly string[]) => (event: unknown) => {
  if (hasPrivateErrorCauses(event)) return false
  redactTelemetryEvent(event, paths)
  redactBrowserContent(event)
  return true
}

/** The clients let no hook change an error's causes, so such an event can't be made safe. */
function hasPrivateErrorCauses(event: unknown): boolean {
  const causes = valueAt(event, ['error', 'causes']) ?? []
  return !Array.isArray(causes) || causes.length > 0
}

function redactTelemetryEvent(event: unknown, paths: readonly string[]) {
  const redactProse = (text: string) => redactCredentialText(text).replace(WEB_URL, redactTelemetryUrl)
  for (const path of paths) replaceText(event, path, URL_PATH.test(path) ? redactTelemetryUrl : redactProse)
}

function redactBrowserContent(event: unknown) {
  const unlessListed = (replacement: string) => (text: string) => (browserEventNames.has(text) ? text : replacement)
  replaceText(event, 'message', unlessListed('Browser log (text removed)'))
  replaceText(event, 'action.target.name', unlessListed('Browser action (text removed)'))
  replaceText(event, 'error.message', unlessListed('Browser error (text removed)'))
  replaceText(event, 'error.stack', redactStack)
  replaceText(event, 'error.handling_stack', redactStack)
  const scripts = valueAt(event, ['long_task', 'scripts'])
  for (const script of Array.isArray(scripts) ? scripts : []) {
    replaceText(script, 'source_url', redactTelemetryUrl)
    replaceText(script, 'invoker', () => REDACTED)
  }
  const context = record(valueAt(event, ['context']))
  if (context) Object.assign(event as object, { context: scrubAnalyticsProperties(context) })
}

const valueAt = (root: unknown, keys: string[]) => keys.reduce((value, key) => record(value)?.[key], root)

function replaceText(root: unknown, path: string, replace: (text: string) => string) {
  const keys = path.split('.')
  const last = keys.pop()!
  const holder = record(valueAt(root, keys))
  const text = holder?.[last]
  if (holder && typeof text === 'string') holder[last] = replace(text)
}
