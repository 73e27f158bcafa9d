/**
 * Names the chat endpoints and posts JSON to them; `init` is spread last, so it overrides the
 * defaults.
 */
export const CHAT_ENDPOINT = '/api/chat'
export const TURN_STOP_ENDPOINT = '/api/chat/turns/stop'

export const postJson = (endpoint: string, body: unknown, init: RequestInit) =>
  fetch(endpoint, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    ...init,
  })
