import { CLIENT_ERROR_PATH, clientErrorReport } from '@zenqo/contracts/client-error-report.ts'
import { z } from 'zod'
import type { Routes } from '../http/routes.ts'
import type { Sessions } from '../sessions/sessions.ts'

const Preferences = z.object({ timezone: z.string(), timezoneMode: z.enum(['automatic', 'manual']) })

/** What the application keeps with the account, and what it reports of itself. */
export function preferenceRoutes(sessions: Sessions): Routes {
  let saved: z.infer<typeof Preferences> = { timezone: 'UTC', timezoneMode: 'automatic' }
  return {
    'GET /api/settings/preferences': ({ request }) =>
      sessions.accountOf(request) ? Response.json(saved) : new Response(null, { status: 401 }),
    'PATCH /api/settings/preferences': async ({ request }) => {
      if (!sessions.accountOf(request)) return new Response(null, { status: 401 })
      const { data: changes } = Preferences.partial().safeParse(await request.json())
      if (!changes) return new Response(null, { status: 422 })
      saved = Preferences.parse({ ...saved, ...changes })
      return Response.json(saved)
    },
    [`POST ${CLIENT_ERROR_PATH}`]: async ({ request }) => {
      const { data: report } = clientErrorReport.safeParse(await request.json())
      if (report) console.error(`[stand-in] the application reports ${report.error_code} of ${report.action}`)
      return new Response(null, { status: report ? 204 : 400 })
    },
  }
}
