import type { ChatDocumentRef, ChatFileRef } from '@zenqo/contracts/chat/messages.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'
import { record } from '@zenqo/contracts/json.ts'

const TYPES = new Map([
  ['pdf', 'application/pdf'],
  ['docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['csv', 'text/csv'],
  ['md', 'text/markdown'],
  ['txt', 'text/plain'],
  ['pptx', 'application/vnd.openxmlformats-officedocument.presentationml.presentation'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
])
const MAX_CARD_FILES = 3

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** The name is used to save the file, so it must not be a path. */
const isSafeFileName = (name: unknown): name is string =>
  typeof name === 'string' && name.trim() !== '' && ![...name].some(char => char < ' ' || char === '/' || char === '\\')

/** `key` names the field that holds the file's id. */
export function fileReference(value: unknown, key: string): ChatFileRef | undefined {
  const { [key]: id, name, bytes } = record(value) ?? {}
  if (!isUuid(id) || !isSafeFileName(name)) return undefined
  if (typeof bytes !== 'number' || !Number.isSafeInteger(bytes) || bytes <= 0) return undefined
  const mediaType = TYPES.get(name.slice(name.lastIndexOf('.') + 1).toLowerCase())
  return mediaType ? { id, name, mediaType, bytes } : undefined
}

export const uniqueFiles = (files: ChatFileRef[]) => [...new Map(files.map(file => [file.id, file])).values()]

export function filesFromPart(data: unknown): ChatFileRef[] {
  return listOf(record(data)?.files).flatMap(file => fileReference(file, 'id') ?? [])
}

export function filesFromToolCalls(calls: readonly { toolName: string; result: unknown }[]): ChatFileRef[] {
  const candidates = calls.flatMap(({ toolName, result }) => {
    if (toolName === 'card') return listOf(record(result)?.cards).slice(0, MAX_CARD_FILES)
    if (toolName === 'computer') return [record(result)?.picture]
    return toolName === 'make_file' ? [result] : []
  })
  return uniqueFiles(candidates.flatMap(file => fileReference(file, 'fileId') ?? []))
}

export function chatDocumentRefs(value: unknown): ChatDocumentRef[] {
  const documents = new Map<string, ChatDocumentRef>()
  for (const entry of listOf(value)) {
    const { kind, documentId, name } = record(entry) ?? {}
    if (kind !== 'document' || !isUuid(documentId) || typeof name !== 'string' || !name.trim()) continue
    const id = documentId.toLowerCase()
    if (!documents.has(id)) documents.set(id, { kind, documentId: id, name: name.trim() })
  }
  return [...documents.values()]
}
