import { live } from '../../live/live-extension.ts'
import { MirrorWorkerClient } from '../../worker/mirror-worker-client.ts'
import { openFilledWindow } from '../../../replication/testing/open-filled-window.ts'
import { openWindow, timeOpening } from './open-window.ts'
import type { PlainCall, PlainReply } from './plain-engine-worker.ts'

/** A database as a test or a measurement uses it from outside the browser. */
export interface TrialDatabase {
  query(sql: string, params?: unknown[]): Promise<Record<string, unknown>[]>
  exec(sql: string): Promise<void>
}

/** Opens the database of this name as the application does, without the mirror's tables. */
async function open(name: string) {
  const worker = new Worker(new URL('../empty-database-worker.ts', import.meta.url), { type: 'module' })
  const engine = await MirrorWorkerClient.create(worker, {
    id: `trial:idb://${name}`,
    dataDir: `idb://${name}`,
    relaxedDurability: true,
    extensions: { live },
  })
  return {
    engine,
    query: async (sql: string, params?: unknown[]) => (await engine.query(sql, params)).rows,
    exec: async (sql: string) => void (await engine.exec(sql)),
  }
}

/** The engine's own way, with its own storage, in a worker too. Each of its answers waits until all is stored. */
async function openPlain(name: string): Promise<TrialDatabase> {
  const worker = new Worker(new URL('./plain-engine-worker.ts', import.meta.url), { type: 'module' })
  const call = (call: PlainCall) =>
    new Promise<Record<string, unknown>[]>((resolve, reject) => {
      const receive = ({ data }: MessageEvent<PlainReply>) => ('rows' in data ? resolve(data.rows) : reject(data.error))
      worker.addEventListener('message', receive, { once: true })
      worker.postMessage(call)
    })
  await call({ open: name })
  return {
    query: (sql, params = []) => call({ sql, params }),
    exec: async sql => void (await call({ script: sql })),
  }
}

const trial = { open, openPlain, openWindow, openFilledWindow, timeOpening }
export type Trial = typeof trial
Object.assign(window, { trial })
