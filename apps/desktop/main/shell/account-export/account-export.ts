import type { AccountExportRequest } from '@zenqo/contracts/desktop/account-export.ts'
import { ACCOUNT_EXPORT_CANCEL, ACCOUNT_EXPORT_START } from '@zenqo/contracts/desktop/channels.ts'
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { uuid } from '@zenqo/contracts/fields.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import type { DesktopShell, ShellSession, WebContent } from '../../../platform/desktop-shell.ts'
import { createSilenceLimit } from '../../server/silence-limit.ts'
import { answerAppPage } from '../channels/app-page.ts'
import { whenDocumentGone } from '../window/when-document-gone.ts'
import { saveAccountExport } from './save-account-export.ts'

const DIALOG_TITLE = 'Export your Zenqo data'
const UNAVAILABLE = 'This export request is unavailable.'
const ALREADY_RUNNING = 'An export is already preparing.'
const UNFINISHED = 'Your export could not finish. Check your connection and try again.'

const UNWRITABLE = 'Your export could not be saved there. Choose another place and try again.'
/** A full disk, a missing permission, or a volume that is gone. */
const WRITE_ERRORS = ['ENOSPC', 'EDQUOT', 'EACCES', 'EPERM', 'EROFS', 'ENOENT', 'EIO']

/** How long the server may send nothing. */
const SILENCE_LIMIT_MS = 300_000

const ExportRequest: z.ZodType<AccountExportRequest> = z.strictObject({
  requestId: uuid,
  userId: uuid,
  workspaceId: uuid,
  bearer: z.string().regex(/^[A-Za-z0-9._-]{1,16384}$/),
})

/** Saves all of the user's own data to a file of their choice. */
export function registerAccountExport({
  shell: { messages, system, windows },
  serverSession,
  time,
}: {
  shell: Pick<DesktopShell, 'messages' | 'system' | 'windows'>
  serverSession: ShellSession
  time: Time
}): void {
  /** At most one a page, by the page's id. */
  const running = new Map<number, { requestId: string; cancel(): void }>()

  answerAppPage(messages, ACCOUNT_EXPORT_START, async (untrusted, { content: page }) => {
    const request = ExportRequest.safeParse(untrusted).data
    if (!request) return { kind: 'failed', message: UNAVAILABLE }
    if (running.has(page.id)) return { kind: 'failed', message: ALREADY_RUNNING }

    const cancellation = new AbortController()
    const cancel = () => cancellation.abort()
    const forget = whenDocumentGone(page, cancel)
    running.set(page.id, { requestId: request.requestId, cancel })
    try {
      const destination = await chooseFile(page)
      if (!destination || cancellation.signal.aborted) return { kind: 'cancelled' }
      return { kind: 'saved', ...(await download(request, destination, cancellation.signal)) }
    } catch (error) {
      if (cancellation.signal.aborted) return { kind: 'cancelled' }
      const isUnwritable = WRITE_ERRORS.includes((error as NodeJS.ErrnoException).code ?? '')
      return { kind: 'failed', message: isUnwritable ? UNWRITABLE : UNFINISHED }
    } finally {
      // A response that was refused is still open.
      cancel()
      forget()
      running.delete(page.id)
    }
  })

  answerAppPage(messages, ACCOUNT_EXPORT_CANCEL, (requestId, { content: page }) => {
    const current = running.get(page.id)
    if (current?.requestId === requestId) current?.cancel()
  })

  async function chooseFile(page: WebContent) {
    const window = windows.all().find(({ content }) => content.id === page.id)
    if (!window) return null
    return system.showSaveDialog({
      title: DIALOG_TITLE,
      defaultPath: `zenqo-export-${new Date(time.now()).toISOString().slice(0, 10)}.jsonl`,
      filters: [{ name: 'JSON Lines', extensions: ['jsonl'] }],
      parent: window,
    })
  }

  async function download(request: AccountExportRequest, destination: string, cancelled: AbortSignal) {
    const silence = createSilenceLimit(time, SILENCE_LIMIT_MS)
    const signal = AbortSignal.any([cancelled, silence.signal])
    try {
      const response = await serverSession.request({
        method: 'GET',
        url: `${API_ORIGIN}/api/account/export`,
        headers: {
          Accept: 'application/x-ndjson',
          Authorization: `Bearer ${request.bearer}`,
          'x-zenqo-expected-user-id': request.userId,
          'x-zenqo-expected-workspace-id': request.workspaceId,
        },
        redirects: 'return',
        withCookies: false,
        signal,
      })
      return await saveAccountExport({ ...response, body: silence.watch(response.body) }, destination, request, signal)
    } finally {
      silence.stop()
    }
  }
}
