import { decodeLeniently, normalizeStoredContentId } from '@zenqo/contracts/mail/content-id.ts'
import { ATTACHMENTS_PATH } from '@zenqo/contracts/mail/effects.ts'
import { MAX_ATTACHMENT_BYTES, MAX_ATTACHMENTS } from '@zenqo/contracts/operations/mail.ts'
import { shownFileName } from '@zenqo/contracts/shown-names.ts'
import { isRecord } from '@zenqo/contracts/json.ts'
import type { ResolveCid } from '../mail-body/inline-images.ts'
import { type AttachmentRef, storedAttachmentRefs } from './attachment-ref.ts'

/** No SVG: at a `blob:` address it would be a stranger's document in the application's origin. */
export const IMAGE_TYPES: readonly string[] = ['image/png', 'image/jpeg', 'image/gif', 'image/webp', 'image/avif']
export const PDF_TYPE = 'application/pdf'
const CID_REFERENCE = /cid:([^"'\s)>]+)/gi

export interface AttachmentChip {
  /** The index in the stored list. */
  key: number
  id: string | null
  filename: string
  mimeType: string | null
  badge: string
  size: number | null
}

export interface ShownBody {
  html: string | null
  loaded: boolean
}

export const isPreviewableType = (type: string | null) => [...IMAGE_TYPES, PDF_TYPE].includes(type?.toLowerCase() ?? '')

const endpoint = (messageId: string, name: 'id' | 'cid', value: string) =>
  `${ATTACHMENTS_PATH}?messageId=${encodeURIComponent(messageId)}&${name}=${encodeURIComponent(value)}`

export const attachmentUrl = (messageId: string, attachmentId: string) => endpoint(messageId, 'id', attachmentId)

export const attachmentBadge = (filename: string) =>
  /\.([\p{L}\p{N}]{1,4})$/u.exec(filename.trim())?.[1]?.toUpperCase() ?? 'FILE'

/** In decimal units, as macOS shows them. */
export function attachmentSizeLabel(bytes: number): string {
  if (bytes < 1e3) return `${Math.round(bytes)} B`
  if (bytes < 1e6) return `${Math.round(bytes / 1e3)} KB`
  return bytes < 1e7 ? `${(Math.round(bytes / 1e5) / 10).toFixed(1)} MB` : `${Math.round(bytes / 1e6)} MB`
}

export const referencedContentIds = (html: string | null): Set<string> =>
  new Set(
    [...(html ?? '').matchAll(CID_REFERENCE)]
      .map(match => normalizeStoredContentId(decodeLeniently(match[1]!)))
      .filter(Boolean),
  )

const textOf = (value: unknown) => (typeof value === 'string' ? value : null)

/** Providers name the fields differently, and any of them may be missing. */
const readEntries = (attachments: unknown) =>
  (Array.isArray(attachments) ? attachments : []).flatMap((entry: unknown, key) => {
    if (!isRecord(entry)) return []
    return {
      key,
      id: textOf(entry['id']) || null,
      filename: shownFileName(textOf(entry['filename']) ?? textOf(entry['name']) ?? ''),
      mimeType: textOf(entry['mimeType']) ?? textOf(entry['contentType']),
      size: typeof entry['size'] === 'number' && entry['size'] > 0 ? entry['size'] : null,
      contentId: normalizeStoredContentId(textOf(entry['contentId']) ?? ''),
    }
  })

/** The attachments to list: not the images that the body shows, or may show once it is loaded. */
export function visibleAttachmentChips(attachments: unknown, body: ShownBody): AttachmentChip[] {
  const entries = readEntries(attachments)
  const shownInline = referencedContentIds(entries.some(({ contentId }) => contentId) ? body.html : null)
  return entries.flatMap(({ contentId, ...chip }) => {
    const isInline = contentId !== '' && (!body.loaded || shownInline.has(contentId))
    return isInline || !chip.filename ? [] : { ...chip, badge: attachmentBadge(chip.filename) }
  })
}

/**
 * The listed attachments that are described fully enough to be sent on, and the images that the body shows. One image
 * too many is left out, since it would keep the mail from being sent.
 */
export function forwardedAttachments(attachments: unknown, body: ShownBody): AttachmentRef[] {
  const refOf = ({ key }: { key: number }) => storedAttachmentRefs([(attachments as unknown[])[key]])
  const forwarded = visibleAttachmentChips(attachments, body)
    .filter(({ size }) => size !== null)
    .flatMap(refOf)
    .map(({ id, filename, mimeType, size }): AttachmentRef => ({ id, filename, mimeType, size }))
  const shownInline = referencedContentIds(body.html)
  const inlineImages = readEntries(attachments)
    .filter(({ contentId }) => shownInline.has(contentId))
    .flatMap(refOf)
  let bytes = forwarded.reduce((total, { size }) => total + size, 0)
  for (const image of inlineImages) {
    if (forwarded.length >= MAX_ATTACHMENTS || bytes + image.size > MAX_ATTACHMENT_BYTES) continue
    forwarded.push(image)
    bytes += image.size
  }
  return forwarded
}

/** Maps the content ids of a message's attachments to their server paths; undefined when it has none. */
export function buildResolveCid(messageId: string, attachments: unknown): ResolveCid | undefined {
  const known = new Set(readEntries(attachments).flatMap(({ id, contentId }) => (id && contentId ? contentId : [])))
  if (known.size === 0) return undefined
  return contentId => (known.has(contentId) ? endpoint(messageId, 'cid', contentId) : null)
}
