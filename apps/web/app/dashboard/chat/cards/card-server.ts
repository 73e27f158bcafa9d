import { record } from '@zenqo/contracts/json.ts'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { callServer, type ServerRequest } from '@zenqo/hooks/server/call-server.ts'
import { ServerError } from '@zenqo/hooks/server/server-error.ts'
import type { z } from 'zod'

export const UNREACHABLE_COPY = 'Could not reach the server. Try again.'

const POLL_INTERVAL_MS = 1000
const MAX_POLLS = 30
const ACTIONS = '/api/chat/actions'

export const CARD_ROUTES = {
  decide: ACTIONS,
  undoReceipt: (id: string) => `${ACTIONS}/receipts/${encodeURIComponent(id)}/undo`,
  sendStatus: (id: string) => `${ACTIONS}/send-status/${encodeURIComponent(id)}`,
  operationStatus: (id: string) => `${ACTIONS}/operation-status/${encodeURIComponent(id)}`,
  composer: (draftId: string) => `/api/chat/drafts/${encodeURIComponent(draftId)}/composer`,
}

export interface Reply<Body> {
  /** A success status, and no `ok: false` in the body. */
  isAccepted: boolean
  /** The status of a refusal. */
  errorStatus: number | null
  body: Body
}

/** What a card's store needs from outside. */
export interface CardServer {
  /** Never rejects. Null means that the outcome is unknown: no response, or one that can't be read. */
  request<Body>(path: string, schema: z.ZodType<Body>, init?: ServerRequest): Promise<Reply<Body> | null>
  time: Time
}

export function createCardServer(scope: ServerRequest['scope'], time: Time): CardServer {
  return {
    time,
    async request(path, schema, init) {
      try {
        const body = await callServer(path, { ...init, scope, schema, time })
        return { isAccepted: record(body)?.ok !== false, errorStatus: null, body }
      } catch (error) {
        if (!(error instanceof ServerError) || error.kind !== 'refused') return null
        const refusal = schema.safeParse(error.body)
        return refusal.success ? { isAccepted: false, errorStatus: error.status, body: refusal.data } : null
      }
    },
  }
}

/** Runs `check` once a second until it returns true or the signal aborts. Resolves to true when it gave up instead. */
export async function pollUntil(time: Time, signal: AbortSignal, check: () => Promise<boolean>): Promise<boolean> {
  for (let polls = 0; polls < MAX_POLLS; polls++) {
    // The sleep rejects only on abort.
    await sleep(time, POLL_INTERVAL_MS, signal).catch(() => {})
    if (signal.aborted || (await check())) return false
  }
  return !signal.aborted
}

/** The message of a callback that rejects with a text for the user. */
export const messageOr = (error: unknown, fallback: string) => (error instanceof Error && error.message) || fallback
