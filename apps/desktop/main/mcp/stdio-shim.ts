import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { connect, type Socket } from 'node:net'
import type { Readable, Writable } from 'node:stream'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { mcpStdioUnavailableFrame, writeFrame } from './frames.ts'
import { McpStdioLineDecoder, type DecodedLines } from './line-decoder.ts'
import type { RelayFiles } from './socket-server.ts'

const MCP_SHIM_RECONNECT_INITIAL_MS = 250
const MCP_SHIM_RECONNECT_MAX_MS = 5000
const MCP_SHIM_RECONNECT_JITTER = 0.2
const MCP_SHIM_STARTUP_QUEUE_CAPACITY = 64
export const DESKTOP_UNAVAILABLE_MESSAGE = 'The Zenqo desktop app is not running. Open it and try again.'

interface ShimDeps extends RelayFiles {
  time: Time
  input?: Readable
  output?: Writable
  errorOutput?: Writable
  random?: () => number
}

/**
 * Bridges an assistant's standard input and output to the running application's socket, and reconnects while that is
 * away. Resolves once the input has ended and the output is flushed.
 */
export async function runMcpStdioShim(deps: ShimDeps): Promise<void> {
  const { input = process.stdin, output = process.stdout, errorOutput = process.stderr, random = Math.random } = deps
  const lifetime = new AbortController()
  const decoder = new McpStdioLineDecoder({ skipsBadLines: true })
  let socket: Socket | null = null
  /** Frames that wait for the first connection attempt; null after it. */
  let held: string[] | null = []
  let isInputOpen = true

  function handleFrame(frame: string) {
    if (socket?.writable) writeFrame(socket, frame)
    else if (held && held.length < MCP_SHIM_STARTUP_QUEUE_CAPACITY) held.push(frame)
    else writeFrame(output, mcpStdioUnavailableFrame(frame, DESKTOP_UNAVAILABLE_MESSAGE))
  }

  function receive({ frames, overflow }: DecodedLines) {
    if (overflow) errorOutput.write('[zenqo-mcp] dropped an input line that is too long or not UTF-8\n')
    frames.forEach(handleFrame)
  }

  function releaseHeld() {
    const frames = held ?? []
    held = null
    frames.forEach(handleFrame)
  }

  /** The application answers what it has received, and then closes the connection. */
  function finishInput() {
    if (socket?.writable) socket.end()
    else if (!socket && !held?.length) lifetime.abort()
  }

  async function serve(opened: Socket, token: string) {
    socket = opened
    writeFrame(opened, JSON.stringify({ token }))
    releaseHeld()
    if (!isInputOpen) finishInput()
    await copyUntilClosed(opened, output, errorOutput)
    socket = null
  }

  input.on('data', chunk => receive(decoder.push(chunk)))
  input.on('end', () => {
    receive(decoder.end())
    isInputOpen = false
    finishInput()
  })
  for (const stream of [input, output]) {
    stream.on('error', () => {
      isInputOpen = false
      socket?.destroy()
      lifetime.abort()
    })
  }

  for (let delayMs = MCP_SHIM_RECONNECT_INITIAL_MS; ; delayMs = Math.min(2 * delayMs, MCP_SHIM_RECONNECT_MAX_MS)) {
    // The application writes a new token at every start.
    const token = await readToken(deps.tokenPath)
    const opened = token && (await openSocket(deps.socketPath, lifetime.signal))
    if (opened) {
      delayMs = MCP_SHIM_RECONNECT_INITIAL_MS
      await serve(opened, token)
    }
    releaseHeld()
    if (!isInputOpen) break
    // It rejects only when the lifetime ends, and then the input is closed.
    await sleep(deps.time, jitteredDelay(delayMs, random), lifetime.signal).catch(() => {})
    if (!isInputOpen) break
  }
  // The caller exits next, which would cut off what a pipe has not taken yet.
  await new Promise(resolve => output.write('', resolve))
}

const jitteredDelay = (baseMs: number, random: () => number) =>
  Math.round(baseMs * (1 + (2 * random() - 1) * MCP_SHIM_RECONNECT_JITTER))

const readToken = (path: string) =>
  readFile(path, 'utf8').then(
    text => text.trim() || null,
    () => null,
  )

async function openSocket(path: string, signal: AbortSignal): Promise<Socket | null> {
  if (signal.aborted) return null
  const socket = connect(path)
  try {
    await once(socket, 'connect', { signal })
    return socket
  } catch {
    // The attempt can still fail after it was given up.
    socket.on('error', () => {}).destroy()
    return null
  }
}

function copyUntilClosed(socket: Socket, output: Writable, errorOutput: Writable): Promise<void> {
  let isInsideLine = false
  socket.on('data', chunk => {
    isInsideLine = chunk.at(-1) !== 0x0a
  })
  socket.on('error', () => errorOutput.write('[zenqo-mcp] daemon connection closed\n'))
  socket.pipe(output, { end: false })
  return new Promise(resolve =>
    socket.on('close', () => {
      socket.unpipe(output)
      // An answer that was cut off must not swallow the next frame.
      if (isInsideLine) writeFrame(output, '')
      resolve()
    }),
  )
}
