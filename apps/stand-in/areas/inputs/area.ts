/*
 * Takes uploads, voice messages and documents as inputs for the assistant, and hands stored files
 * back by id. For an upload or a recording, keepFile stores the bytes under a new id, and
 * keepInput then stores the input that points to them and builds the answer. An input made from a
 * document points to the document's record instead and stores no bytes. Sound is never analysed:
 * one shared record holds the words for all recordings, and a request can replace them.
 */
import {
  documentInputSchema,
  fileUploadSchema,
  type InputAnswer,
  MEMBER_FILE_MAX_BYTES,
} from '@zenqo/contracts/chat/inputs.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError, noContent } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { documentRecords } from '../documents/documents.ts'
import { fileRecords, type Input, inputRecords, spokenWords } from './inputs.ts'

/**
 * Goes by the end of the name alone, in upper or lower case: scan.PDF, photo.heif and table.tsv
 * match, but letter.doc does not.
 */
const READABLE = /\.(pdf|png|jpe?g|hei[cf]|webp|gif|xlsx|[ct]sv|pptx|docx|md|txt)$/i

/**
 * Form fields arrive as text, so the duration is coerced: '1500' becomes 1500, which the input
 * then gives as 1.5 seconds. An empty file is refused.
 */
const Recording = z.object({
  file: z.file().min(1),
  durationMs: z.coerce.number().min(0),
  peaks: z.string().optional(),
})

/** Files and recordings that go to the assistant, and the files that come from it. */
export default defineArea(({ records, record, signedIn }) => {
  const files = records(fileRecords)
  const words = record(spokenWords)

  function keepFile(mediaType: string, bytes: Buffer) {
    // The limit applies to the decoded bytes, not to the longer base64 text that is stored.
    if (bytes.length > MEMBER_FILE_MAX_BYTES) throw new HttpError(413, { message: 'This file is larger than 25 MB.' })
    const fileId = crypto.randomUUID()
    files.set(fileId, { mediaType, base64: bytes.toString('base64') })
    return fileId
  }

  function keepInput(fields: Omit<Input, 'id'>) {
    const input = { id: crypto.randomUUID(), ...fields }
    records(inputRecords).set(input.id, input)
    const answer: InputAnswer = { input, transcript: input.transcript, durationSeconds: input.durationSeconds }
    return Response.json(answer)
  }

  async function takeFile(request: Request) {
    const { name, mediaType: mime, data } = await readBody(request, fileUploadSchema)
    const fileId = keepFile(mime, Buffer.from(data, 'base64'))
    // An upload without data is still kept, but as unreadable whatever its name.
    return keepInput({ name, mime, fileId, status: READABLE.test(name) && data ? 'read' : 'unreadable' })
  }

  async function takeVoiceMessage(request: Request) {
    const { file, durationMs, peaks } = await readRecording(request)
    // Words of nothing but spaces are trimmed to an empty text, which counts as silence just as
    // null does.
    const transcript = words.get()?.trim()
    return keepInput({
      name: file.name,
      mime: file.type,
      fileId: keepFile(file.type, Buffer.from(await file.arrayBuffer())),
      voiceMessage: true,
      peaks: parseJsonAs(z.array(z.number()), peaks ?? null) ?? [],
      durationSeconds: durationMs / 1000,
      ...(transcript ? { status: 'read', transcript } : { status: 'unreadable', reason: 'audio_no_speech' }),
    })
  }

  return {
    'POST /api/qiro/inputs': signedIn(({ request }) =>
      request.headers.get('content-type')?.startsWith('multipart/') ? takeVoiceMessage(request) : takeFile(request),
    ),
    'POST /api/qiro/inputs/document': signedIn(async ({ request }) => {
      const { documentId } = await readBody(request, documentInputSchema)
      const document = records(documentRecords).get(documentId)
      if (!document) throw new HttpError(404, { message: 'There is no such file.' })
      return keepInput({ name: document.title, mime: 'text/markdown', documentId, status: 'read' })
    }),
    'POST /api/qiro/transcribe': signedIn(async ({ request }) => {
      // The result is dropped, but the call still turns a malformed recording away with a 400.
      await readRecording(request)
      return Response.json({ text: words.get() ?? '' })
    }),
    'GET /api/qiro/computer/files/:id': signedIn(({ parameters: { id = '' } }) => {
      const file = files.get(id)
      if (!file) throw new HttpError(404, { message: 'There is no such file.' })
      return new Response(Buffer.from(file.base64, 'base64'), {
        headers: { 'content-type': file.mediaType, 'cache-control': 'no-store' },
      })
    }),
    /** The words that every recording is heard as; with null, none. */
    'PUT /stand-in/speech': async ({ request }) => {
      words.set(await readBody(request, z.string().nullable()))
      return noContent()
    },
  }
})

/**
 * A form that doesn't fit the schema leaves data undefined, which becomes a 400 instead of a
 * thrown schema error.
 */
async function readRecording(request: Request) {
  const { data } = Recording.safeParse(Object.fromEntries(await request.formData()))
  if (!data) throw new HttpError(400, { code: 'VALIDATION', message: 'This is no recording.' })
  return data
}
