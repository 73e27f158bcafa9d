import { useViewLifetime } from '@zenqo/hooks/view-lifetime.ts'
import { useEffect, useState } from 'react'
import { attachmentUrl, isPreviewableType, PDF_TYPE } from '../../mailbox/attachment-chips.ts'
import { fetchAttachment } from '../../mailbox/fetch-attachment.ts'

export interface PreviewItem {
  key: number
  id: string
  filename: string
  mimeType: string | null
}

export interface PreviewFile {
  kind: 'image' | 'pdf'
  blob: Blob
  url: string
}

/** The bytes of the item that is shown. Each is fetched once, and kept until the caller really unmounts. */
export function usePreviewFile(messageId: string, item: PreviewItem | undefined) {
  const lifetime = useViewLifetime()
  const [files, setFiles] = useState<ReadonlyMap<string, PreviewFile>>(new Map())
  const [failedId, setFailedId] = useState<string | null>(null)
  const { id, mimeType } = item ?? {}
  // Coming back to an item that failed tries again.
  if (failedId !== null && failedId !== id) setFailedId(null)
  const file = id === undefined ? undefined : files.get(id)

  useEffect(() => {
    if (id === undefined || file) return undefined
    const controller = new AbortController()
    const { signal } = controller
    fetchAttachment(attachmentUrl(messageId, id), signal).then(
      ({ servedType, blob: served }) => {
        if (signal.aborted) return
        const type = isPreviewableType(servedType) ? servedType : (mimeType?.toLowerCase() ?? '')
        const blob = new Blob([served], { type })
        const url = URL.createObjectURL(blob)
        lifetime.addEventListener('abort', () => URL.revokeObjectURL(url))
        setFiles(known => new Map(known).set(id, { kind: type === PDF_TYPE ? 'pdf' : 'image', blob, url }))
      },
      () => signal.aborted || setFailedId(id),
    )
    return () => controller.abort()
  }, [messageId, id, mimeType, file, lifetime])

  return { file, hasFailed: failedId !== null, reportUnreadable: () => setFailedId(id ?? null) }
}
