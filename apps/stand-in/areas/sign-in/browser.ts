import type { Routes } from '../../http/routes.ts'
import type { Sessions } from '../../sessions/sessions.ts'
import type { SignInControl } from './sign-in-control.ts'

const TITLE = 'Back to Zenqo'

/** The page of a sign-in in the system's browser, where everybody agrees at once. */
export function browserRoutes(sessions: Sessions, control: SignInControl): Routes {
  return {
    'GET /auth/authorize': ({ url }) => {
      const reason = control.refusal
      const outcome = reason
        ? new URLSearchParams({ error: reason, attemptId: url.searchParams.get('attemptId') ?? '' })
        : new URLSearchParams({ nonce: sessions.createNonce() })
      return goTo(`zenqo://auth?${outcome}`)
    },
  }
}

/** A page that opens the application by itself, and leaves a link for where that fails. */
export function goTo(link: string) {
  const address = link.replaceAll('&', '&amp;')
  const page = `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta http-equiv="refresh" content="0;url=${address}" />
    <link rel="icon" href="data:," />
    <title>${TITLE}</title>
    <style>
      :root { color-scheme: light dark; font: 17px/1.5 system-ui, sans-serif }
      body { display: grid; min-height: 100vh; margin: 0; place-content: center }
    </style>
  </head>
  <body><a href="${address}">${TITLE}</a></body>
</html>
`
  return new Response(page, { headers: { 'content-type': 'text/html; charset=utf-8' } })
}
