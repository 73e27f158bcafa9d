import { readServer } from '@zenqo/hooks/server/call-server.ts'
import { toast } from 'sonner'
import { DOWNLOAD_TIMEOUT_MS } from '../../../window/save-file.ts'

export const fetchAttachment = (path: string, signal?: AbortSignal) =>
  readServer(path, { signal, timeoutMs: DOWNLOAD_TIMEOUT_MS }, async response => ({
    servedType: response.headers.get('content-type')?.toLowerCase() ?? '',
    blob: await response.blob(),
  }))

/** Runs a save, and offers to repeat it when it fails. */
export function saveWithRetry(filename: string, save: () => Promise<unknown>): void {
  save().catch(() =>
    toast.error(`Couldn’t open ${filename}.`, {
      id: `open-file:${filename}`,
      action: { label: 'Try again', onClick: () => saveWithRetry(filename, save) },
    }),
  )
}
