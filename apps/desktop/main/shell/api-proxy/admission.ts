import type { ApiProxyResponse } from '@zenqo/contracts/desktop/api-proxy.ts'
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { z } from 'zod'
import { refuse } from './responses.ts'

const ALLOWED_METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE']
const MAX_BINARY_BODY_BYTES = 32 * 1024 * 1024

/** A request that may go to the product server. */
export interface AdmittedRequest {
  method: string
  url: string
  headers: Record<string, string>
  body?: string | Uint8Array
}

/** Whatever the page left out, or wrote wrongly, counts as missing. */
const PageRequest = z
  .object({
    method: z.string().catch('GET'),
    path: z.string().catch(''),
    headers: z.record(z.string(), z.string()).catch({}),
    body: z
      .union([z.string(), z.instanceof(Uint8Array)])
      .optional()
      .catch(undefined),
  })
  .catch({ method: 'GET', path: '', headers: {}, body: undefined })

/** The page can reach the product server's routes, and nothing else. */
export function admit(untrusted: unknown): Result<AdmittedRequest, ApiProxyResponse> {
  const request = PageRequest.parse(untrusted)
  const method = request.method.toUpperCase()
  if (!ALLOWED_METHODS.includes(method)) return err(refuse(405, 'method not allowed'))
  const url = apiUrl(request.path)
  if (!url) return err(refuse(400, 'bad path'))
  const { body } = request
  if (body instanceof Uint8Array && body.length > MAX_BINARY_BODY_BYTES) return err(refuse(413, 'payload too large'))
  return ok({ method, url, headers: forServer(request.headers), ...(body !== undefined && { body }) })
}

/** Judged once parsed: "/api/%2e%2e/x" leads out of the API, "/api/x?to=.." does not. */
function apiUrl(path: string) {
  const address = API_ORIGIN + path
  if (!URL.canParse(address)) return null
  const { origin, pathname, href } = new URL(address)
  return origin === API_ORIGIN && pathname.startsWith('/api/') ? href : null
}

/** With a length of its own choosing, the page could smuggle a second request in its body. */
const HOST_HEADERS = /^(origin|host|content-length|transfer-encoding|connection|keep-alive|upgrade|te|trailer|expect)$/i

function forServer(headers: Record<string, string>) {
  const kept = Object.entries(headers).filter(([name]) => !HOST_HEADERS.test(name))
  return { ...Object.fromEntries(kept), Origin: API_ORIGIN }
}
