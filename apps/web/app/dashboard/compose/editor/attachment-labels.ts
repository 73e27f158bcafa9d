import type { ComposeAttachment } from '../core/attachments.ts'

const KIB = 1024
const MIB = 1024 * KIB

export function formatAttachmentSize(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`
  if (bytes < MIB) return `${Math.round(bytes / KIB)} KB`
  const size = bytes / MIB
  return `${Number(size.toFixed(size < 10 ? 1 : 0))} MB`
}

export function attachmentMeta({ status, progress, size, error }: ComposeAttachment): string {
  if (status === 'uploading') return `Uploading… ${Math.round(progress)}%`
  if (status === 'ready') return formatAttachmentSize(size)
  if (error === 'too-large') return `${formatAttachmentSize(size)} · over the 25 MB limit`
  if (error === 'too-many') return `${formatAttachmentSize(size)} · over the 10 file limit`
  return 'Couldn’t upload'
}
