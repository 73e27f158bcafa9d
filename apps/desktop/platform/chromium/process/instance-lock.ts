import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { z } from 'zod'

const MAX_ADDRESS_LENGTH = 100
const NOBODY_LISTENS = 3

const Arguments = z.array(z.string())

/** Hands this instance's arguments to the one that holds the lock; fails when nobody listens there any more. */
const HAND_OVER = `
  const socket = require('node:net').connect(process.argv[1])
  socket.on('error', () => process.exit(${NOBODY_LISTENS})).on('close', () => process.exit(0))
  socket.resume().end(process.argv[2])
`

export interface InstanceLock {
  release(): void
}

/**
 * Makes this process the one instance of its user-data directory, for as long as it runs. Null when another one is;
 * that one gets this one's arguments.
 */
export function takeInstanceLock(
  path: string,
  { own, onSecondInstance }: { own: readonly string[]; onSecondInstance: (theirs: string[]) => void },
): InstanceLock | null {
  const address = socketAddress(path)
  mkdirSync(dirname(address), { recursive: true, mode: 0o700 })
  const onConnection = async (socket: Socket) => {
    const received = await text(socket)
      .then(JSON.parse)
      .catch(() => null)
    socket.end()
    const parsed = Arguments.safeParse(received)
    if (parsed.success) onSecondInstance(parsed.data)
  }
  let server = listen(address, onConnection)
  if (!server) {
    // The lock is taken synchronously, so the handover blocks on a child process.
    const handOver = spawnSync(process.execPath, ['-e', HAND_OVER, address, JSON.stringify(own)], { timeout: 10_000 })
    if (handOver.status !== NOBODY_LISTENS) return null
    rmSync(address, { force: true })
    server = listen(address, onConnection)
    if (!server) throw new Error(`No socket can be opened at ${address}`)
  }
  return { release: () => server.close() }
}

/** Null when the address is taken. It is known before this returns. */
function listen(address: string, onConnection: (socket: Socket) => void): Server | null {
  const server = createServer({ allowHalfOpen: true }, onConnection)
  server.on('error', () => {})
  server.listen(address).unref()
  return server.listening ? server : null
}

/** The system cuts longer addresses off without a word. */
function socketAddress(path: string): string {
  if (Buffer.byteLength(path) <= MAX_ADDRESS_LENGTH) return path
  return join(tmpdir(), `${createHash('sha256').update(path).digest('hex').slice(0, 32)}.sock`)
}
