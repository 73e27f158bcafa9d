import { timingSafeEqual } from 'node:crypto'
import type { Socket } from 'node:net'
import { isRecord, parseJson } from '@zenqo/contracts/json.ts'
import type { ServerTransport } from '../server/transport.ts'
import { inspectFrame, mcpStdioUnavailableFrame, writeFrame } from './frames.ts'
import { McpStdioLineDecoder, type DecodedLines } from './line-decoder.ts'
import { relayMcpStdioFrame, type McpRelayState } from './relay-frame.ts'

/** Frames that may wait while one is being relayed. */
const MCP_LOCAL_SOCKET_QUEUE_CAPACITY = 8
const QUEUE_FULL_MESSAGE = 'This client is sending requests faster than the Zenqo desktop app can relay them.'
const SIGNED_OUT_MESSAGE = 'Sign in to zenqo on this Mac.'

export interface RelayDeps {
  transport: ServerTransport
  /** Called for every frame, so that a sign-out applies from the next one on. */
  readCredential(): { token: string } | null
  userAgent?: string
  log(line: string): void
}

interface ClientDeps extends RelayDeps {
  token: string
  onAuthenticated(): void
  onCredentialRejected(): void
}

/** Serves one connection: the token first, then its frames, one at a time so that answers keep their order. */
export function serveClient(socket: Socket, deps: ClientDeps): void {
  const decoder = new McpStdioLineDecoder()
  const controller = new AbortController()
  const queue: string[] = []
  let state: McpRelayState = {}
  let isAuthenticated = false
  let isDraining = false
  let hasInputEnded = false

  function receive({ frames, overflow }: DecodedLines) {
    if (overflow) return void socket.destroy()
    for (const frame of frames) {
      dropCancelled(frame)
      if (queue.length < MCP_LOCAL_SOCKET_QUEUE_CAPACITY) queue.push(frame)
      else writeFrame(socket, mcpStdioUnavailableFrame(frame, QUEUE_FULL_MESSAGE))
      drain()
    }
  }

  /** The user has stopped that request. In its turn it would still send its mail. */
  function dropCancelled(frame: string) {
    const { method, params } = inspectFrame(frame)
    if (method !== 'notifications/cancelled' || params?.requestId === undefined) return
    const index = queue.findIndex(waiting => inspectFrame(waiting).id === params.requestId)
    if (index !== -1) queue.splice(index, 1)
  }

  function drain() {
    if (isDraining || socket.destroyed) return
    const frame = queue.shift()
    if (frame === undefined) return void (hasInputEnded && socket.end())
    isDraining = true
    handleFrame(frame).then(
      () => {
        isDraining = false
        drain()
      },
      error => socket.destroy(error),
    )
  }

  async function handleFrame(frame: string) {
    if (!isAuthenticated) {
      isAuthenticated = tokenMatches(frame, deps.token)
      return isAuthenticated ? deps.onAuthenticated() : void socket.destroy()
    }
    const credential = deps.readCredential()
    if (!credential) return writeFrame(socket, mcpStdioUnavailableFrame(frame, SIGNED_OUT_MESSAGE))
    const result = await relayMcpStdioFrame(
      { frame, state, authorization: `DeviceToken ${credential.token}`, userAgent: deps.userAgent },
      request => deps.transport.request({ ...request, signal: controller.signal }),
    )
    if (socket.destroyed) return
    state = result.state
    for (const responseFrame of result.responseFrames) writeFrame(socket, responseFrame)
    if (result.authorizationChanged) deps.onCredentialRejected()
  }

  socket.on('data', chunk => receive(decoder.push(chunk)))
  socket.on('end', () => {
    receive(decoder.end())
    hasInputEnded = true
    drain()
  })
  socket.on('error', error => deps.log(`[mcp] local socket error: ${error.message}`))
  socket.on('close', () => controller.abort())
}

function tokenMatches(handshake: string, token: string): boolean {
  const parsed = parseJson(handshake)
  if (!isRecord(parsed) || typeof parsed.token !== 'string') return false
  const [given, expected] = [Buffer.from(parsed.token), Buffer.from(token)]
  return given.length === expected.length && timingSafeEqual(given, expected)
}
