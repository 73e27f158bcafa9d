// Recognises the pages that LinkedIn serves in place of an answer: its security checkpoint and its sign-in wall.

const title = (start: string) => new RegExp(`<title[^>]*>\\s*(?:${start})[^<]*\\|\\s*linkedin\\s*</title>`, 'i')
const elementId = (ids: string) => new RegExp(`\\b(?:id|data-test-id)=["'](?:${ids})["']`, 'i')

const CHECKPOINT_MARKERS = [
  title(`security verification|checkpoint|let(?:'|&#39;)s do a quick security check`),
  /\b(?:href|action)=["'][^"']*\/checkpoint\/(?:challenge|lg\/login)[^"']*["']/i,
  elementId('challenge-page|checkpoint-challenge'),
]
const LOGIN_MARKERS = [
  title('sign in|login'),
  elementId('authwall|login-form'),
  /<input[^>]*\bid=["']username["'][^>]*>[^]{0,20000}?<input[^>]*\bid=["']password["']/i,
  /<form[^>]*\baction=["'][^"']*\/uas\/login[^"']*["']/i,
]
const SCRIPT_ELEMENT = /<script\b[^]*?(?:<\/script\s*>|$)/gi

/**
 * Only markup counts. JSON bodies and script elements carry what strangers wrote, and a message that quotes a marker
 * must not pass for a checkpoint.
 */
export function classifyLinkedInAuthShell(body: string): 'checkpoint' | 'login' | null {
  if (!/^\s*</.test(body)) return null
  const markup = body.replace(SCRIPT_ELEMENT, '')
  if (CHECKPOINT_MARKERS.some(marker => marker.test(markup))) return 'checkpoint'
  return LOGIN_MARKERS.some(marker => marker.test(markup)) ? 'login' : null
}
