export interface LinkedInHttpRequest {
  /** Absolute. Only LinkedIn's own origin can succeed, since the page sends same-origin requests. */
  url: string
  method: 'GET' | 'POST'
  headers: Record<string, string>
  body?: string
  timeoutMs: number
  signal?: AbortSignal
}

export interface LinkedInHttpResponse {
  /** LinkedIn's HTTP status, or one of `SYNTHETIC_STATUS`. */
  status: number
  ok: boolean
  finalUrl?: string
  redirected?: boolean
  /** The hidden window cannot count redirects, so its port leaves this out. */
  redirectCount?: number
  contentType?: string
  /** Rejects when the body is not JSON. */
  json(): Promise<unknown>
  text(): Promise<string>
}

/** The only way to LinkedIn. `fetch` rejects only when the window cannot be brought to the site. */
export interface LinkedInHttpPort {
  fetch(request: LinkedInHttpRequest): Promise<LinkedInHttpResponse>
}

/** Statuses that stand for an outcome that is not an answer of LinkedIn's API. */
export const SYNTHETIC_STATUS = { incomplete: 0, signInWall: 401, checkpoint: 999 } as const

export const FETCH_TIMEOUT_MS = 20_000

export function synthetic(status: number): LinkedInHttpResponse {
  return { status, ok: false, json: async () => ({}), text: async () => '' }
}

/** The body members of a response whose text has already been read. */
export function bodyOf(text: string): Pick<LinkedInHttpResponse, 'json' | 'text'> {
  return { json: async () => JSON.parse(text) as unknown, text: async () => text }
}
