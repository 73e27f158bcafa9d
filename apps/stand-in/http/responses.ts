export const noContent = () => new Response(null, { status: 204 })

/** Thrown anywhere below a handler, it ends the request with this response. */
export class HttpError extends Error {
  readonly response: Response

  constructor(status: number, body: object = {}) {
    super(`HTTP ${status}`)
    this.response = Response.json(body, { status })
  }
}

const statuses = new WeakMap<Response, number>()

/** Sends the response with any three-digit status. `Response` itself takes none above 599, and some sites use 999. */
export function withStatus(status: number, response = new Response()): Response {
  statuses.set(response, status)
  return response
}

export const statusOf = (response: Response) => statuses.get(response) ?? response.status
