import { parseJson } from '@zenqo/contracts/json.ts'
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { scopeHeaders } from '../scope-headers.ts'
import { ServerError } from './server-error.ts'

const DEFAULT_TIMEOUT_MS = 30_000

export interface ServerRequest {
  /** Default: "POST" with a body, otherwise "GET". */
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Sent as JSON, unless it is form data or a blob. */
  body?: unknown
  /** Adds the scope headers, so that the server refuses the call after a change of account. */
  scope?: AccountScope | null | undefined
  headers?: Readonly<Record<string, string>>
  /** Covers the whole call, reading the body included. Default: 30 seconds. */
  timeoutMs?: number
  /** Aborting rejects with the signal's reason, not with a `ServerError`. */
  signal?: AbortSignal | undefined
  /** For a request that should outlive the page. */
  keepalive?: boolean
  time?: Time
}

/** Any zod schema fits. */
export interface ResponseSchema<Data> {
  parse(body: unknown): Data
}

/** Calls the product server and returns its JSON, checked by `schema` if given. Throws a `ServerError` if it fails. */
export function callServer<Data = unknown>(
  path: string,
  { schema, ...request }: ServerRequest & { schema?: ResponseSchema<Data> } = {},
): Promise<Data> {
  return readServer(path, request, async response => {
    const body = await readJson(response)
    try {
      return schema ? schema.parse(body) : (body as Data)
    } catch (cause) {
      throw new ServerError('invalid', { status: response.status, body, cause })
    }
  })
}

/** Like `callServer`, for a successful response that is not JSON or whose headers matter. */
export async function readServer<Data>(
  path: string,
  request: ServerRequest,
  read: (response: Response) => Promise<Data>,
): Promise<Data> {
  const { timeoutMs = DEFAULT_TIMEOUT_MS, time = systemTime } = request
  const timeout = new AbortController()
  const timer = time.after(timeoutMs, () => timeout.abort())
  const signal = request.signal ? AbortSignal.any([request.signal, timeout.signal]) : timeout.signal
  try {
    const response = await fetch(path, { ...toRequestInit(request), signal })
    if (isConnectionLost(response)) throw new ServerError('network')
    if (!response.ok) throw new ServerError('refused', { status: response.status, body: await readJson(response) })
    return await read(response)
  } catch (cause) {
    request.signal?.throwIfAborted()
    if (cause instanceof ServerError) throw cause
    throw new ServerError(timeout.signal.aborted ? 'timeout' : 'network', { cause })
  } finally {
    timer.cancel()
  }
}

/** The host's proxy never rejects: it reports a lost connection as a plain-text 502 without a URL. */
export const isConnectionLost = ({ status, url, headers }: Response): boolean =>
  status === 502 && url === '' && !headers.get('content-type')?.includes('json')

function toRequestInit({ method, body, scope, headers, keepalive }: ServerRequest): RequestInit {
  const isRaw = body instanceof FormData || body instanceof Blob
  const isJson = body !== undefined && !isRaw
  const init: RequestInit = {
    method: method ?? (body === undefined ? 'GET' : 'POST'),
    headers: {
      ...(isJson && { 'content-type': 'application/json' }),
      ...(scope && scopeHeaders(scope)),
      ...headers,
    },
    cache: 'no-store',
  }
  if (keepalive) init.keepalive = true
  if (isRaw) init.body = body
  if (isJson) init.body = JSON.stringify(body)
  return init
}

/** Null for an empty body and for one that is not JSON, such as a gateway's error page. */
const readJson = async (response: Response) => parseJson(await response.text()) ?? null
