import type { Protocol } from 'devtools-protocol'
import type { Target } from '../browser/connection.ts'

export interface ConsoleLine {
  level: string
  message: string
  source: string
  line: number
}

/** What the page logs, what it fails to catch, and what the browser says about it. */
export async function readConsole(target: Target, onLine: (line: ConsoleLine) => void): Promise<void> {
  target.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const [frame] = stackTrace?.callFrames ?? []
    const message = args.map(describe).join(' ')
    onLine({ level: LEVELS[type] ?? 'info', message, source: frame?.url ?? '', line: (frame?.lineNumber ?? -1) + 1 })
  })
  target.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, url = '', lineNumber } }) => {
    onLine({ level: 'error', message: `${text} ${describe(exception)}`.trim(), source: url, line: lineNumber + 1 })
  })
  target.on('Log.entryAdded', ({ entry: { level, text, url = '', lineNumber = -1 } }) => {
    onLine({
      level: LEVELS[level] ?? 'info',
      message: url && !lineNumber ? `${text} ${url}` : text,
      source: url,
      line: lineNumber + 1,
    })
  })
  await target.send('Log.enable')
}

/** As the host's log names them. */
const LEVELS: Record<string, string> = {
  debug: 'debug',
  verbose: 'debug',
  warning: 'warning',
  error: 'error',
  assert: 'error',
}

function describe(value?: Protocol.Runtime.RemoteObject) {
  if (!value) return ''
  // The fields of a structured log record, which would otherwise read "Object".
  const fields = value.description === 'Object' && value.preview?.properties
  if (fields) return `{${fields.map(field => `${field.name}: ${field.value}`).join(', ')}}`
  return String(value.description ?? value.value ?? value.unserializableValue ?? value.type)
}
