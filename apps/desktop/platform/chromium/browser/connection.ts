import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'
import type { Unlisten } from '../../desktop-shell.ts'

type Commands = ProtocolMapping.Commands
export type ProtocolEvents = ProtocolMapping.Events

/** The browser itself, or one page or worker in it, as the browser's protocol shows it. */
export interface Target {
  send<Method extends keyof Commands>(
    method: Method,
    ...parameters: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>
  on<Name extends keyof ProtocolEvents>(name: Name, listener: (event: ProtocolEvents[Name][0]) => void): Unlisten
  /** Settles when the page, the worker or the browser is gone. */
  readonly gone: Promise<void>
}

/** A command that nobody answers any more. */
export class TargetGoneError extends Error {
  override name = 'TargetGoneError'
}

/** A command that the browser refused. */
class CommandError extends Error {
  override name = 'CommandError'
}

/** For what is sent to a page that may close meanwhile. A refusal is worth a line, but not the whole application. */
export function ignoreGone(error: unknown): void {
  if (error instanceof CommandError) console.error(`[browser] ${error.message}`)
  else if (!(error instanceof TargetGoneError)) throw error
}

export interface Connection {
  readonly browser: Target
  /** One end of the protocol for each session that the browser opened. */
  target(sessionId: string): Target
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}
interface Waiting {
  method: string
  resolve: (result: unknown) => void
  reject: (error: Error) => void
}
interface End extends Target {
  receive(message: Message): void
  close(): void
}

/** Speaks the browser's protocol over its pipes, where each message ends with a zero byte. */
export function connect(input: Writable, output: Readable): Connection {
  let lastId = 0
  let isClosed = false
  const ends = new Map<string, End>()
  const browser = createEnd('')

  readMessages(output, message => {
    const end = message.sessionId ? ends.get(message.sessionId) : browser
    end?.receive(message)
  })
  output.once('close', () => {
    isClosed = true
    for (const end of [...ends.values(), browser]) end.close()
  })
  // A write to a browser that has just exited; its closed output reports that.
  input.on('error', () => {})

  function createEnd(sessionId: string): End {
    const waiting = new Map<number, Waiting>()
    const listeners = new Map<string, Set<(event: never) => void>>()
    let markGone: (() => void) | null = null
    const gone = new Promise<void>(resolve => (markGone = resolve))
    return {
      gone,
      send(method, ...[params]) {
        if (isClosed || (sessionId && !ends.has(sessionId))) return Promise.reject(goneDuring(method))
        const id = ++lastId
        const answer = new Promise<unknown>((resolve, reject) => waiting.set(id, { method, resolve, reject }))
        input.write(`${JSON.stringify({ id, method, params, sessionId: sessionId || undefined })}\0`)
        return answer as Promise<Commands[typeof method]['returnType']>
      },
      on(name, listener) {
        const known = listeners.get(name) ?? new Set()
        listeners.set(name, known.add(listener))
        return () => known.delete(listener)
      },
      receive({ id, method, params, result, error }) {
        if (method === 'Target.detachedFromTarget') ends.get((params as { sessionId: string }).sessionId)?.close()
        if (method) for (const listener of Array.from(listeners.get(method) ?? [])) listener(params as never)
        if (!id) return
        const command = waiting.get(id)
        waiting.delete(id)
        if (!error) command?.resolve(result)
        else if (GONE.test(error.message)) command?.reject(goneDuring(command.method))
        else command?.reject(new CommandError(`${command.method}: ${error.message}`))
      },
      close() {
        ends.delete(sessionId)
        for (const { method, reject } of waiting.values()) reject(goneDuring(method))
        waiting.clear()
        markGone?.()
      },
    }
  }

  return {
    browser,
    target(sessionId) {
      const known = ends.get(sessionId) ?? createEnd(sessionId)
      ends.set(sessionId, known)
      return known
    },
  }
}

/** What the browser answers when the page or the document that a command was meant for has gone. */
const GONE =
  /Session with given id not found|Inspected target navigated or closed|Cannot find context|No target with given id|Browser window not found|Invalid InterceptionId/

const goneDuring = (method: string) => new TargetGoneError(`The page or the browser went away during ${method}`)

function readMessages(output: Readable, receive: (message: Message) => void) {
  let unfinished: Buffer[] = []
  output.on('data', (data: Buffer) => {
    let start = 0
    for (let end = data.indexOf(0); end !== -1; end = data.indexOf(0, start)) {
      const text = Buffer.concat([...unfinished, data.subarray(start, end)]).toString()
      unfinished = []
      start = end + 1
      receive(JSON.parse(text))
    }
    if (start < data.length) unfinished.push(data.subarray(start))
  })
}
