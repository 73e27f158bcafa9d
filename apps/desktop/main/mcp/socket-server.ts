import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { chmodSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { dirname } from 'node:path'
import type { Time, Timer } from '@zenqo/contracts/time.ts'
import { toolsChangedFrame, writeFrame } from './frames.ts'
import { serveClient, type RelayDeps } from './serve-client.ts'

const MCP_TOOLS_CHANGED_COALESCE_INTERVAL_MS = 3000
const SOCKET_MODE = 0o600
const TOKEN_BYTES = 32

export interface RelayFiles {
  socketPath: string
  tokenPath: string
}

export interface McpLocalSocketServer extends RelayFiles {
  /** Tells the clients soon. Calls that come close together share one notification. */
  notifyToolsChanged(): void
  close(): Promise<void>
}

/** Relays MCP frames of assistants on this Mac to the server. Only this user can read the token or open the socket. */
export async function startMcpLocalSocketServer(
  deps: RelayFiles & RelayDeps & { time: Time; onAuthorizationChanged?: () => void },
): Promise<McpLocalSocketServer> {
  const { socketPath, tokenPath, time } = deps
  const token = randomBytes(TOKEN_BYTES).toString('base64url')
  const clients = new Set<Socket>()
  const authenticated = new WeakSet<Socket>()
  let pendingPush: Timer | null = null
  let isClosed = false

  function removeFiles() {
    for (const path of [socketPath, tokenPath]) rmSync(path, { force: true })
  }

  function notifyToolsChanged() {
    if (isClosed) return
    pendingPush ??= time.after(MCP_TOOLS_CHANGED_COALESCE_INTERVAL_MS, () => {
      pendingPush = null
      for (const socket of clients) if (authenticated.has(socket)) writeFrame(socket, toolsChangedFrame)
    })
  }

  // Half-open: a client that has ended its input still gets its answers.
  const listener = createServer({ allowHalfOpen: true }, socket => {
    clients.add(socket)
    socket.on('close', () => clients.delete(socket))
    serveClient(socket, {
      ...deps,
      token,
      onAuthenticated: () => authenticated.add(socket),
      onCredentialRejected() {
        deps.onAuthorizationChanged?.()
        notifyToolsChanged()
      },
    })
  })

  async function close() {
    if (isClosed) return
    isClosed = true
    pendingPush?.cancel()
    for (const socket of clients) socket.destroy()
    await new Promise(resolve => listener.close(resolve))
    removeFiles()
  }

  mkdirSync(dirname(socketPath), { recursive: true })
  removeFiles()
  writeFileSync(tokenPath, `${token}\n`, { flag: 'wx', mode: SOCKET_MODE })
  chmodSync(tokenPath, SOCKET_MODE)
  try {
    await once(listener.listen(socketPath), 'listening')
    chmodSync(socketPath, SOCKET_MODE)
  } catch (error) {
    await close()
    throw error
  }
  // Such as running out of file handles while accepting. Unhandled, it would end the host.
  listener.on('error', error => deps.log(`[mcp] local socket error: ${error.message}`))
  return { socketPath, tokenPath, notifyToolsChanged, close }
}
