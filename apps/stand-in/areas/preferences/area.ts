import { CLIENT_ERROR_PATH, clientErrorReport } from '@zenqo/contracts/client-error-report.ts'
import { readBody } from '../../http/read-body.ts'
import { noContent } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { Preferences, savedPreferences } from './preferences.ts'

/** What the application keeps with the account, and what it reports of itself. */
export default defineArea(({ record, signedIn }) => {
  const preferences = record(savedPreferences)
  return {
    'GET /api/settings/preferences': signedIn(() => Response.json(preferences.get())),
    'PATCH /api/settings/preferences': signedIn(async ({ request }) => {
      const changes = await readBody(request, Preferences.partial())
      preferences.set(Preferences.parse({ ...preferences.get(), ...changes }))
      return Response.json(preferences.get())
    }),
    [`POST ${CLIENT_ERROR_PATH}`]: async ({ request }) => {
      const report = await readBody(request, clientErrorReport)
      console.error(`[stand-in] the application reports ${report.error_code} of ${report.action}`)
      return noContent()
    },
  }
})
