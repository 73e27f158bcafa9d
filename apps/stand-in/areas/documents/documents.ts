import type { FileAttachment } from '@zenqo/contracts/documents/documents.ts'
import { defineRecords } from '../../records/records.ts'

/** A document that the assistant has written. */
export interface Document {
  id: string
  title: string
  /** People and companies are links of the form `[Name](person:ID)` and `[Name](company:ID)`. */
  markdown: string
  updatedAt: string
  /** Default: ready. */
  status?: 'writing' | 'failed' | 'stopped'
  attachments?: FileAttachment[]
  images?: Record<string, string>
  sourcesLine?: string
  guarded?: boolean
  shareToken?: string | null
}

export const documentRecords = defineRecords<Document>('documents')
