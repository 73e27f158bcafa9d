/*
 * Defines what a feedback request may hold and derives the types from the same schemas, so that
 * the two can't drift apart. The objects are strict: one unknown key makes the whole request
 * invalid.
 */
import { boundedText, timestamp, uuid } from '@zenqo/contracts/fields.ts'
import { z } from 'zod'
import { runtimeDiagnosticsSchema } from './runtime-diagnostics.ts'

export const FEEDBACK_PATH = '/api/feedback'
export const FEEDBACK_RETRY_HEADER = 'x-zenqo-feedback-retry'
export const MAX_MESSAGE_LENGTH = 10_000
export const MAX_LOG_ENTRIES = 200

/**
 * White space doesn't count, and 11 other characters are the least: "it is broken" has 10 and
 * fails, "it is broken!" passes.
 */
export const feedbackMessageIsValid = (message: string) => message.replace(/\s/g, '').length > 10

const platform = z.enum(['web', 'macos', 'windows', 'linux', 'ios'])
const logEntry = z.strictObject({
  event: z.enum(['feedback.opened', 'feedback.submitted', 'feedback.failed']),
  at: timestamp,
})
/**
 * The data is bare Base64. The pattern refuses an empty text and a "data:" prefix, and 7,000,000
 * characters hold about 5.25 million bytes of image.
 */
const screenshot = z.strictObject({
  name: boundedText(1, 150),
  mediaType: z.enum(['image/png', 'image/jpeg']),
  data: z
    .string()
    .max(7_000_000)
    .regex(/^[A-Za-z0-9+/]+={0,2}$/),
})

export const feedbackRequestSchema = z.strictObject({
  /** The same for every attempt, so that the server recognises a repeat. */
  requestId: uuid,
  kind: z.enum(['broken', 'idea', 'other']),
  platform: platform.optional(),
  message: boundedText(0, MAX_MESSAGE_LENGTH).refine(feedbackMessageIsValid),
  screenshot: screenshot.optional(),
  diagnostics: z
    .strictObject({
      platform,
      version: boundedText(0, 100).optional(),
      build: boundedText(0, 100).optional(),
      os: boundedText(0, 100).optional(),
      locale: boundedText(0, 60).optional(),
      runtime: runtimeDiagnosticsSchema.optional(),
      logs: z.array(logEntry).max(MAX_LOG_ENTRIES).optional(),
    })
    .optional(),
})

export type FeedbackRequest = z.infer<typeof feedbackRequestSchema>
export type FeedbackKind = FeedbackRequest['kind']
export type FeedbackLogEntry = z.infer<typeof logEntry>
export type Screenshot = z.infer<typeof screenshot>
