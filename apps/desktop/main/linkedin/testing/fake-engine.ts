import { CH } from '@zenqo/contracts/desktop/channels.ts'
import { failedFetch, type RunFetchRequest } from '@zenqo/contracts/desktop/linkedin-fetch.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { FakeShell } from '../../../platform/testing/fake-shell.ts'
import { LINKEDIN_PARTITION } from '../../shell/constants.ts'
import { createMemoryStore } from '../../shell/storage/key-value-store.ts'
import { guardWebContents } from '../../shell/window/guarded-windows.ts'
import { composeEngine, type EngineDeps } from '../engine.ts'
import { createConnectHost } from '../window/connect-host.ts'
import { mePayload } from './payloads.ts'

/** A body that is no text is sent as JSON. */
export interface SiteAnswer {
  status?: number
  body?: unknown
  finalUrl?: string
  /** The request fails without an answer. */
  error?: string
}

/** The real engine and window on a fake shell, whose page passes each request to `site.answer`. */
export function startFakeEngine(shell: FakeShell, time: Time, callbacks: Partial<EngineDeps> = {}) {
  const createGuardedWindow = guardWebContents({ shell, time })
  const connectHost = createConnectHost({ shell, time, createGuardedWindow, devlog() {} })
  const window = shell.windows.created.at(-1)!
  const { content } = window

  const site = {
    requests: [] as RunFetchRequest[],
    /** Null leaves the request unanswered. */
    answer: (_url: URL): SiteAnswer | null | Promise<SiteAnswer> => ({ body: mePayload('owner') }),
    signIn(token = 'first') {
      const cookie = { domain: '.linkedin.com', path: '/', secure: true, httpOnly: true }
      shell.session(LINKEDIN_PARTITION).cookieJar = [
        { ...cookie, name: 'li_at', value: token },
        { ...cookie, name: 'JSESSIONID', value: '"ajax:1"' },
      ]
    },
    reply: (message: unknown, frameUrl = content.url) =>
      shell.messages.send({ frameUrl, content }, CH.LI_RUN_FETCH_RESULT, message),
  }

  const record = content.send
  content.send = (channel, value) => {
    record(channel, value)
    if (channel !== CH.LI_RUN_FETCH) return
    const request = value as RunFetchRequest
    site.requests.push(request)
    const answer = site.answer(new URL(request.url))
    if (answer instanceof Promise) void answer.then(late => replyTo(request, late))
    else if (answer) replyTo(request, answer)
  }

  function replyTo({ id, url }: RunFetchRequest, { status = 200, body = {}, finalUrl = url, error }: SiteAnswer) {
    if (error) return site.reply(failedFetch(id, error))
    const text = typeof body === 'string' ? body : JSON.stringify(body)
    site.reply({ id, status, ok: status < 300, redirected: false, finalUrl, contentType: '', text })
  }

  const engine = composeEngine({
    connectHost,
    time,
    messages: shell.messages,
    storage: { engine: { persistent: createMemoryStore() } },
    onReauth() {},
    onCheckpoint() {},
    onPacingAnomaly() {},
    ...callbacks,
  })
  return { engine, connectHost, window, site }
}
