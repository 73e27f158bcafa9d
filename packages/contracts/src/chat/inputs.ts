import { z } from 'zod'

// Files and recordings that go to the assistant with a message.

export const MEMBER_FILE_MAX_BYTES = 25 * 1024 * 1024
export const MEMBER_FILES_PER_MESSAGE = 10

/** The JSON body of `POST /api/qiro/inputs`. A voice message goes there as a multipart form instead. */
export const fileUploadSchema = z.object({ name: z.string().min(1), mediaType: z.string(), data: z.base64() })

/** The body of `POST /api/qiro/inputs/document`. */
export const documentInputSchema = z.object({ documentId: z.string() })

/** Response of both. `status` is "read" when the assistant can use the input. */
export type InputAnswer = z.infer<typeof inputAnswerSchema>
export const inputAnswerSchema = z.object({
  input: z.object({ id: z.string(), status: z.string().optional(), reason: z.string().optional() }),
  transcript: z.string().optional(),
  durationSeconds: z.number().optional(),
})
