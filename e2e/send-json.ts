/**
 * Sends a value as JSON; an error status doesn't reject the promise.
 */
export const sendJson = (method: 'POST' | 'PUT', url: string, body: unknown) =>
  fetch(url, { method, headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) })
