import { z } from 'zod'
import { shownFileName } from '../shown-names.ts'
import { blocksSchema } from './blocks.ts'

const text = z.string().nullish()
const fileName = z.string().overwrite(shownFileName)
const flag = z.boolean().nullish()

/** "writing", "failed", "stopped" or "ready". Older servers send the two flags instead. */
const statusFields = { status: text, writing: flag, stopped: flag }

export type FileListRow = z.infer<typeof fileListRowSchema>
const fileListRowSchema = z.object({
  id: z.string(),
  title: z.string(),
  /** Of the file that the document stands for. */
  name: fileName.nullish(),
  ...statusFields,
  queued: flag,
  /** Shown at the row's end, else `label`. */
  meta: text,
  label: text,
  /** The date group, such as "Today". */
  group: text,
})

/** Response of `GET /api/documents`. */
export const fileListSchema = z.object({ documents: z.array(fileListRowSchema) })

/** A file on the assistant's computer. `kind` is its type in capitals, `size` a text to show. */
export type FileAttachment = z.infer<typeof attachmentSchema>
const attachmentSchema = z.object({ id: z.string(), name: fileName, kind: z.string(), size: text })

/** Response of `GET /api/documents/:id`. */
export type OwnedDocument = z.infer<typeof ownedDocumentSchema>
export const ownedDocumentSchema = z.object({
  id: z.string(),
  title: z.string(),
  ...statusFields,
  blocks: blocksSchema,
  attachments: z.array(attachmentSchema).catch([]),
  /** Photos and logos, by the id of the person or company. */
  images: z.record(z.string(), z.string()).catch({}),
  date: text,
  meta: text,
  sourcesLine: text,
  shareUrl: text,
  shareEnabled: z.boolean(),
  /** It holds material from the user's mail, so a link is made only on request. */
  guarded: z.boolean(),
})

/** Response of `POST /api/documents/:id/share`. */
export const shareLinkSchema = z.object({ url: z.string() })

export type ExportFormat = z.infer<typeof exportFormatSchema>
export const exportFormatSchema = z.enum(['md', 'pdf-letter', 'pdf-a4', 'docx'])
