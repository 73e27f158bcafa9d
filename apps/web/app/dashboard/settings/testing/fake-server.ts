import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { onTestFinished, vi } from 'vitest'
import type { StoreContext } from '../store/view-store.ts'

export const SCOPE = { userId: crypto.randomUUID(), workspaceId: crypto.randomUUID() }

interface HeldRequest {
  /** As "POST /api/x". */
  route: string
  body: Record<string, unknown> | undefined
  /** Both resolve once the store has handled the outcome. */
  respond(body: unknown, status?: number): Promise<void>
  disconnect(): Promise<void>
}

/** Lets the promises run that read a response's body. */
export async function settle() {
  for (let turn = 0; turn < 3; turn++) await new Promise(resolve => setTimeout(resolve))
}

/** A store's context whose requests wait until the test responds. */
export function createFakeServer() {
  const requests: HeldRequest[] = []
  const hold = (path: string, { method, body, signal }: RequestInit) =>
    new Promise<Response>((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason))
      requests.push({
        route: `${method} ${path}`,
        body: typeof body === 'string' ? JSON.parse(body) : undefined,
        respond(json, status = 200) {
          resolve(Response.json(json, { status }))
          return settle()
        },
        disconnect() {
          reject(new TypeError('Failed to fetch'))
          return settle()
        },
      })
    })
  vi.stubGlobal('fetch', hold)
  onTestFinished(() => void vi.unstubAllGlobals())
  const time = createFakeTime()
  const view = new AbortController()
  const context: StoreContext = {
    scope: SCOPE,
    time,
    lifetime: view.signal,
    call: (path, request) => callServer(path, { ...request, time }),
  }
  return { context, time, requests, last: () => requests.at(-1)!, unmount: () => view.abort() }
}
