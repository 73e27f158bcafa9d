import { readServer } from '@zenqo/hooks/server/call-server.ts'
import { DOWNLOAD_TIMEOUT_MS } from '../../window/save-file.ts'

export const fetchAttachment = (path: string, signal?: AbortSignal) =>
  readServer(path, { signal, timeoutMs: DOWNLOAD_TIMEOUT_MS }, async response => ({
    servedType: response.headers.get('content-type')?.toLowerCase() ?? '',
    blob: await response.blob(),
  }))
