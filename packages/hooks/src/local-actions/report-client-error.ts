import { CLIENT_ERROR_PATH, clientErrorReport } from '@zenqo/contracts/client-error-report.ts'

const WINDOW_MS = 60_000
/** The application's. One that is more than numbers is left out. */
const { data: version } = clientErrorReport.shape.app_version.safeParse(import.meta.env['VITE_ZENQO_VERSION'])

/** By action and code: when it was last reported. */
const reported = new Map<string, number>()

/** Reports a failure to the server, at most once a minute for each kind. */
export function reportClientError(action: string, code: string, now = Date.now()) {
  const { data: report } = clientErrorReport.safeParse({
    action,
    error_code: code,
    platform: 'mac',
    ...(version && { app_version: version }),
  })
  const key = `${action}:${code}`
  if (!report || now - (reported.get(key) ?? -Infinity) < WINDOW_MS) return
  reported.set(key, now)
  void fetch(CLIENT_ERROR_PATH, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(report),
    cache: 'no-store',
    keepalive: true,
  }).catch(() => {})
}
