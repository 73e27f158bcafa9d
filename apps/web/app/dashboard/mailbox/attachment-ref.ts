import { z } from 'zod'

const StoredRef = z.object({
  id: z.string().min(1),
  filename: z.string(),
  mimeType: z.string(),
  size: z.number(),
  contentId: z.unknown().optional(),
})

/** An attachment as drafts store it and sends carry it. */
export interface AttachmentRef {
  id: string
  filename: string
  mimeType: string
  size: number
  contentId?: string
}

/** The complete entries of a stored attachment list. */
export function storedAttachmentRefs(stored: unknown): AttachmentRef[] {
  return (Array.isArray(stored) ? stored : []).flatMap(entry => {
    const { data } = StoredRef.safeParse(entry)
    if (!data) return []
    const { contentId, ...ref } = data
    return typeof contentId === 'string' && contentId ? { ...ref, contentId } : ref
  })
}
