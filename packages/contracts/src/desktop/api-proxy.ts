export interface ApiProxyRequest {
  /** "GET" when absent. */
  method?: string
  /** Begins with "/api/" and may carry a query. */
  path: string
  headers?: Record<string, string>
  body?: string | Uint8Array
  /** Lets the page abort a read. What changes something always runs to its end. */
  id?: string
}

export interface ApiProxyResponseHead {
  /** After redirects; empty when the host made the response itself. */
  url: string
  redirected: boolean
  status: number
  /** True for the statuses 200 to 299. */
  ok: boolean
  contentType: string
  /** Those that the page may see, by their names in lower case. */
  headers: Record<string, string>
}

export interface ApiProxyResponse extends ApiProxyResponseHead {
  body: Uint8Array
}

export type ApiStreamStart =
  /** A refusal, or a response that is no event stream. */
  { kind: 'buffered'; result: ApiProxyResponse } | ({ kind: 'stream' } & ApiProxyResponseHead)

export type ApiStreamEvent =
  | { id: string; type: 'chunk'; chunk: Uint8Array }
  | { id: string; type: 'end' }
  | { id: string; type: 'error' }
