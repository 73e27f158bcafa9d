import { defineRecords } from '../../records/records.ts'

/** A document that the assistant has written. */
export interface Document {
  id: string
  title: string
  markdown: string
  updatedAt: string
}

export const documentRecords = defineRecords<Document>('documents')
