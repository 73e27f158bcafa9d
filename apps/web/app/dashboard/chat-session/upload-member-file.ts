/*
 * Sends a file as base64 text and answers with the new input's id, or with a message to show. Size
 * is checked before the file is read, and failures in reading or sending come back as a value, so
 * a caller has to look for error.
 */
import { inputAnswerSchema, MEMBER_FILE_MAX_BYTES } from '@zenqo/contracts/chat/inputs.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { errorField } from '@zenqo/hooks/server/server-error.ts'

const UPLOAD_TIMEOUT_MS = 180_000
const TOO_LARGE_COPY = 'This file is larger than 25 MB.'
const UPLOAD_FAILED_COPY = 'This file did not upload.'

export type Upload = { id: string; readable: boolean } | { error: string }

export async function uploadMemberFile(file: File): Promise<Upload> {
  if (file.size > MEMBER_FILE_MAX_BYTES) return { error: TOO_LARGE_COPY }
  try {
    // A browser leaves the type empty when it does not know it.
    const body = { name: file.name, mediaType: file.type || 'application/octet-stream', data: await toBase64(file) }
    const request = { body, schema: inputAnswerSchema, timeoutMs: UPLOAD_TIMEOUT_MS }
    const { input } = await callServer('/api/qiro/inputs', request)
    return { id: input.id, readable: input.status === 'read' }
  } catch (error) {
    return { error: errorField(error, 'message') ?? UPLOAD_FAILED_COPY }
  }
}

/** A file reader encodes without blocking the page. */
function toBase64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.addEventListener('load', () => {
      const dataUrl = reader.result as string
      // Base64 holds no comma, so the last one ends the prefix: "data:text/plain;base64,SGk="
      // gives "SGk=".
      resolve(dataUrl.slice(dataUrl.lastIndexOf(',') + 1))
    })
    reader.addEventListener('error', () => reject(reader.error))
    reader.readAsDataURL(file)
  })
}
