import { CH } from '@zenqo/contracts/desktop/channels.ts'
import { failedFetch, type RunFetchRequest, type RunFetchResult } from '@zenqo/contracts/desktop/linkedin-fetch.ts'
import { LINKEDIN_HOSTS } from '@zenqo/contracts/linkedin/addresses.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import type { HostMessages, WebContent } from '../../../platform/desktop-shell.ts'
import type { LinkedInHttpRequest } from '../http-port.ts'

/** Lets the page's own timeout come first. */
const IPC_TIMEOUT_MARGIN_MS = 2000

const Addressed = z.object({ id: z.int() })
const Reply: z.ZodType<RunFetchResult> = Addressed.extend({
  status: z.int().min(0).max(999),
  ok: z.boolean(),
  redirected: z.boolean(),
  finalUrl: z.string(),
  contentType: z.string(),
  text: z.string(),
  error: z.string().optional(),
})

/** Never rejects: every outcome is a result. */
export type RunFetch = (request: LinkedInHttpRequest) => Promise<RunFetchResult>

export function isLinkedInFrame(frameUrl: string): boolean {
  const url = parseUrl(frameUrl)
  return url?.protocol === 'https:' && LINKEDIN_HOSTS.includes(url.host)
}

/** The host's end of the channel to the page that makes the requests. */
export function createIpcRunFetch(deps: {
  messages: HostMessages
  webContents: () => Pick<WebContent, 'send'>
  time: Time
}): RunFetch {
  const pending = new Map<number, (result: RunFetchResult) => void>()
  let lastId = 0

  deps.messages.on(CH.LI_RUN_FETCH_RESULT, (sender, message) => {
    const id = isLinkedInFrame(sender.frameUrl) ? Addressed.safeParse(message).data?.id : undefined
    if (id !== undefined) pending.get(id)?.(Reply.safeParse(message).data ?? failedFetch(id, 'ipc-malformed'))
  })

  /** False when the page is gone. */
  function trySend(channel: string, message: RunFetchRequest | { id: number }) {
    try {
      deps.webContents().send(channel, message)
      return true
    } catch {
      return false
    }
  }

  return ({ signal, ...request }) =>
    new Promise(resolve => {
      const id = ++lastId
      const timeoutMs = request.timeoutMs + IPC_TIMEOUT_MARGIN_MS
      const timer = deps.time.after(timeoutMs, () => settle(failedFetch(id, 'ipc-timeout')))
      function settle(result: RunFetchResult) {
        timer.cancel()
        signal?.removeEventListener('abort', abort)
        pending.delete(id)
        resolve(result)
      }
      function abort() {
        trySend(CH.LI_RUN_FETCH_ABORT, { id })
        settle(failedFetch(id, 'provider-preempted'))
      }

      if (signal?.aborted) return abort()
      pending.set(id, settle)
      signal?.addEventListener('abort', abort)
      if (!trySend(CH.LI_RUN_FETCH, { id, ...request })) settle(failedFetch(id, 'ipc-unavailable'))
    })
}
