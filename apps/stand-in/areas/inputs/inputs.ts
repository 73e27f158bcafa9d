import { defineRecord, defineRecords } from '../../records/records.ts'

/** A file or recording that goes with a message, as the history shows it. */
export interface Input {
  id: string
  name: string
  mime: string
  status: 'read' | 'unreadable'
  reason?: string
  fileId?: string
  documentId?: string
  voiceMessage?: true
  peaks?: number[]
  durationSeconds?: number
  transcript?: string
}
export const inputRecords = defineRecords<Input>('inputs')

/** What the user has uploaded and what the assistant has made, by file id. */
export const fileRecords = defineRecords<{ mediaType: string; base64: string }>('inputs.files')

/** No speech recognition runs here: every recording is heard as these words, and with null as silence. */
export const spokenWords = defineRecord<string | null>('inputs.spoken-words', null)
