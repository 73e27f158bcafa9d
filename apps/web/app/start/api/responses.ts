import type { ApiProxyResponse, ApiProxyResponseHead } from '@zenqo/contracts/desktop/api-proxy.ts'

const WITHOUT_BODY = [204, 205, 304]

/** What the host answered, as the page's own fetch would have. */
export const toFetchResponse = (answer: ApiProxyResponse): Response =>
  responseWith(answer, WITHOUT_BODY.includes(answer.status) ? null : (answer.body as Uint8Array<ArrayBuffer>))

export function responseWith(head: ApiProxyResponseHead, body: BodyInit | null): Response {
  const status = head.status >= 200 && head.status <= 599 ? head.status : 502
  const headers = { ...head.headers, 'content-type': head.contentType }
  return withResponseMetadata(new Response(body, { status, headers }), head)
}

/** A response that a page creates has no address, so it gets the real one, and its copies too. */
function withResponseMetadata(
  response: Response,
  { url, redirected }: Pick<ApiProxyResponseHead, 'url' | 'redirected'>,
): Response {
  const copy = response.clone.bind(response)
  return Object.defineProperties(response, {
    url: { value: url },
    redirected: { value: redirected },
    clone: { value: () => withResponseMetadata(copy(), { url, redirected }) },
  })
}
