// The messages between the host and the page of the hidden LinkedIn window.

export interface RunFetchRequest {
  id: number
  url: string
  method: string
  headers: Record<string, string>
  timeoutMs: number
  body?: string
}

export interface RunFetchResult {
  id: number
  /** 0 when the request failed. */
  status: number
  ok: boolean
  redirected: boolean
  finalUrl: string
  contentType: string
  text: string
  /** Only when the request failed. */
  error?: string | undefined
}

export const PREEMPTED_MESSAGE = 'Foreground LinkedIn read preempted maintenance.'

export function failedFetch(id: number, error: string): RunFetchResult {
  return { id, status: 0, ok: false, redirected: false, finalUrl: '', contentType: '', text: '', error }
}
