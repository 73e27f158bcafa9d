/*
 * Turns the result parameters of a finished sign-in into one visible outcome: a failure opens a
 * sheet, while a success shows a toast and starts a refresh or a sync. The branches are tried in
 * order, so a failure wins over a success when the address carries both. Each outcome ends by
 * replacing the address with the base path, which keeps the same result from being reported again.
 */
import { ErrorBody } from '../consent-layout.tsx'
import { CONNECTION_NAMES } from '../kinds.ts'
import { readPending } from '../mail/pending-sign-in.ts'
import { firstSyncLine } from './connect-actions.tsx'
import type { Flow } from './flow.ts'

const RESULT_PARAMS = ['success', 'error', 'mcp_success', 'mcp_error']
const NAMED_APPS = ['notion', 'slack', 'granola'] as const

const COPY = {
  appTitle: 'Connect an app',
  appFailed: 'App sign-in could not be completed. Try again.',
  noInbox: 'That Google account has no Gmail inbox. If your mail is on Outlook, add Outlook instead.',
  scope: 'Allow every permission on the sign-in screen, then try again.',
}

function connectFailureMessage(code: string, name: string): string {
  if (code === 'mailbox_unavailable') return COPY.noInbox
  return code === 'insufficient_scope' ? COPY.scope : `${name} sign-in was cancelled.`
}

/** Reports a sign-in whose outcome came back in the page's address, and takes it out of the address. */
export function showSignInResult(flow: Flow, params: URLSearchParams): void {
  if (!RESULT_PARAMS.some(name => params.has(name))) return
  const { toast, replace, basePath } = flow.page()
  const pending = readPending()
  // An app named in the address goes before the pending one: `mcp_success=slack` gives `slack`,
  // while an unlisted value falls back to the pending kind, which may be missing too.
  const kind = NAMED_APPS.find(app => app === params.get('mcp_success')) ?? pending
  const error = params.get('error')

  if (params.has('mcp_error')) {
    const retry = () => flow.setSheet({ kind: 'mcp' })
    const body = <ErrorBody message={COPY.appFailed} onRetry={retry} onClose={() => flow.setSheet(null)} />
    flow.setSheet({ kind: 'custom', title: COPY.appTitle, body })
  } else if (error !== null) {
    const id = kind ?? 'gmail'
    flow.setSheet({ kind: 'error', id, message: connectFailureMessage(error, CONNECTION_NAMES[id]) })
  } else if (params.has('mcp_success')) {
    toast(`${kind ? CONNECTION_NAMES[kind] : 'Your app'} connected.`)
    void flow.store.refresh()
  } else {
    toast(firstSyncLine(kind ? CONNECTION_NAMES[kind] : 'Your account'))
    void flow.runSync(kind ?? 'mail')
  }
  replace(basePath)
}
