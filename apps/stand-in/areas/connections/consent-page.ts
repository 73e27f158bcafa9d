/** What a provider's sign-in can end with, and the button for each. */
const OUTCOMES = {
  allow: 'Allow',
  access_denied: 'Cancel',
  insufficient_scope: 'Allow only some permissions',
  mailbox_unavailable: 'Use an account without a mailbox',
}

/**
 * Turns each character into a numeric reference, so `"` becomes `&#34;`. One pass handles all
 * four, so the ampersands it writes aren't escaped again. Apostrophes pass unchanged, so attribute
 * values must stay in double quotes.
 */
const escapeHtml = (text: string) => text.replace(/[&<>"]/g, character => `&#${character.charCodeAt(0)};`)

/** Plays the provider's own consent screen. `email` is the suggested address, or null for an app. */
export function consentPage(name: string, email: string | null): Response {
  // Depends on the order of OUTCOMES: an app gets the first two, Allow and Cancel, while a mail
  // account gets all four.
  const outcomes = Object.entries(OUTCOMES).slice(0, email === null ? 2 : undefined)
  // The form has no action, so it posts back to the address it was opened at, with the ticket
  // still in the query.
  const page = `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <link rel="icon" href="data:," />
    <title>Sign in to ${escapeHtml(name)}</title>
    <style>
      :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif }
      body { display: grid; min-height: 100vh; margin: 0; place-content: center }
      form, label { display: grid; gap: 8px; width: 340px }
      h1 { margin: 0 0 12px; font-size: 20px; line-height: 1.3 }
      input, button { padding: 8px 12px; font: inherit }
      label { margin-bottom: 12px }
    </style>
  </head>
  <body>
    <form method="post">
      <h1>Allow Zenqo to use ${escapeHtml(name)}?</h1>
      ${email === null ? '' : `<label>Account <input name="email" type="email" required value="${escapeHtml(email)}" /></label>`}
      ${outcomes.map(([value, label]) => `<button name="outcome" value="${value}">${label}</button>`).join('\n      ')}
    </form>
  </body>
</html>
`
  return new Response(page, { headers: { 'content-type': 'text/html; charset=utf-8' } })
}
