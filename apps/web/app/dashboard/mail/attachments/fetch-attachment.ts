import { readServer } from '@zenqo/hooks/server/call-server.ts'
import { toast } from 'sonner'
import { DOWNLOAD_TIMEOUT_MS } from '../../../window/save-file.ts'

export const fetchAttachment = (path: string, signal?: AbortSignal) =>
  readServer(path, { signal, timeoutMs: DOWNLOAD_TIMEOUT_MS }, async response => ({
    servedType: response.headers.get('content-type')?.toLowerCase() ?? '',
    blob: await response.blob(),
  }))

export function reportSaveFailure(filename: string, retry: () => void): void {
  toast.error(`Couldn’t open ${filename}.`, {
    id: `open-file:${filename}`,
    action: { label: 'Try again', onClick: retry },
  })
}
