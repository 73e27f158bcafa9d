/*
 * Answers the page's calls for the current user and for new tokens, both backed by the shared
 * sessions. Each handler is wrapped so that a browser lets a page of another origin read the
 * answer.
 */
import { z } from 'zod'
import type { Handler, Routes } from '../../http/routes.ts'
import type { Sessions } from '../../sessions/sessions.ts'

const Refresh = z.object({ refresh_token: z.string() })

/** The hosted authentication service. The page calls it by itself, from another origin. */
export function hostedAuthenticationRoutes(sessions: Sessions): Routes {
  return {
    'OPTIONS /auth/v1/*': forEverybody(() => new Response(null, { status: 204 })),
    'GET /auth/v1/user': forEverybody(({ request }) =>
      sessions.accountOf(request) ? Response.json(sessions.user()) : refuse('session_not_found', 403),
    ),
    'POST /auth/v1/token': forEverybody(async ({ request }) => {
      // A refresh token that yields no tokens is answered with 400.
      const tokens = sessions.refresh(Refresh.parse(await request.json()).refresh_token)
      return tokens ? Response.json(tokens) : refuse('refresh_token_not_found', 400)
    }),
  }
}

const refuse = (code: string, status: number) => Response.json({ error_code: code, msg: code }, { status })

/**
 * Wraps the refusals too, since a browser would otherwise hide their status and code from the
 * page.
 */
const forEverybody =
  (answer: Handler): Handler =>
  async call => {
    const response = await answer(call)
    response.headers.set('access-control-allow-origin', '*')
    // Repeats the headers that a preflight asks for, because a plain `*` doesn't cover
    // `authorization`. Without such a request `*` is sent.
    response.headers.set(
      'access-control-allow-headers',
      call.request.headers.get('access-control-request-headers') ?? '*',
    )
    return response
  }
