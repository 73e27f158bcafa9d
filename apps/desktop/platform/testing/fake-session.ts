import type {
  Cookie,
  HookedRequest,
  PermissionRequest,
  RequestVerdict,
  SchemeHandler,
  SchemeResponse,
  SessionRequest,
  ShellSession,
} from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'
import type { Simulated } from '../simulated/simulated.ts'

export interface FakeAnswer {
  /** 200 by default. */
  status?: number
  headers?: Record<string, string>
  /** A list or a generator sends its pieces one by one, and can break the connection by raising. */
  body?: string | Uint8Array | Iterable<string | Uint8Array> | AsyncIterable<string | Uint8Array>
  /** Where redirects led; the address that was asked for by default. */
  url?: string
}

export interface FakeSession extends Simulated<ShellSession> {
  /** Every request that the host made, oldest first. */
  requests: SessionRequest[]
  /** Handles the host's requests; throw to simulate a network failure. */
  answer: (request: SessionRequest) => FakeAnswer | Promise<FakeAnswer>
  cookieJar: Cookie[]
  /** What a crash would leave. */
  savedCookies: Cookie[]
  timesCleared: number
  /** A page of this session opens an address of the application's own scheme. */
  open(url: string): Promise<SchemeResponse>
  askPermission(request: PermissionRequest): Promise<boolean>
  /** What the host's hook says to a page's request. */
  judge(request: HookedRequest): RequestVerdict
}

export function createFakeSession(partition: string): FakeSession {
  const schemes = new Map<string, SchemeHandler>()
  const session: FakeSession = {
    partition,
    userAgent: 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Chrome/156.0.0.0 Safari/537.36',
    requests: [],
    cookieJar: [],
    savedCookies: [],
    timesCleared: 0,
    answer: ({ url }) => {
      throw new Error(`The test has no answer for ${url}`)
    },
    setUserAgent: userAgent => void (session.userAgent = userAgent),
    handleScheme: (scheme, handler) => void schemes.set(scheme, handler),
    setPermissionHandler: handler => void (session.askPermission = handler),
    setRequestHook: hook => void (session.judge = hook),
    onRequestCompleted: createShellEvent(),
    cookies: async url => {
      const { hostname } = new URL(url)
      return session.cookieJar.filter(({ domain }) => `.${hostname}`.endsWith(`.${domain.replace(/^\./, '')}`))
    },
    async clearCache() {},
    async clearDatabases() {},
    async clearLocalStorage() {},
    async flushCookies() {
      session.savedCookies = session.cookieJar
    },
    async clearStorage() {
      session.cookieJar = []
      session.timesCleared++
    },
    async request(request) {
      request.signal?.throwIfAborted()
      session.requests.push(request)
      const answer = await orAbort(session.answer(request), request.signal)
      return {
        status: answer.status ?? 200,
        statusText: '',
        url: answer.url ?? request.url,
        headers: answer.headers ?? {},
        body: inPieces(answer.body ?? '', request.signal),
      }
    },
    async open(url) {
      const handler = schemes.get(new URL(url).protocol.slice(0, -1))
      if (!handler) throw new Error(`No handler serves ${url}`)
      return handler(url)
    },
    askPermission: async () => true,
    judge: () => ({ kind: 'pass' }),
  }
  return session
}

async function* inPieces(body: NonNullable<FakeAnswer['body']>, signal?: AbortSignal): AsyncGenerator<Uint8Array> {
  const pieces = typeof body === 'string' || body instanceof Uint8Array ? [body] : body
  const iterator = Symbol.asyncIterator in pieces ? pieces[Symbol.asyncIterator]() : pieces[Symbol.iterator]()
  while (true) {
    const { done, value } = await orAbort(Promise.resolve(iterator.next()), signal)
    if (done) return
    yield typeof value === 'string' ? Buffer.from(value) : value
  }
}

/** The work's result, or the signal's reason as soon as that aborts. */
function orAbort<Value>(work: Value | Promise<Value>, signal?: AbortSignal): Promise<Value> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(signal.reason)
    const stop = () => reject(signal?.reason)
    signal?.addEventListener('abort', stop, { once: true })
    Promise.resolve(work)
      .then(resolve, reject)
      .finally(() => signal?.removeEventListener('abort', stop))
  })
}
