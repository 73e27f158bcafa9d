import { z } from 'zod'
import { sha256Digest } from '../../fields.ts'
import { utf8ByteLength } from '../../utf8-length.ts'
import { linkedinAtomicReadOperationSchema } from './requests.ts'
import {
  linkedinAtomicReadErrorCodeSchema,
  linkedinAtomicReadFailureResultSchema,
  linkedinAtomicReadSuccessResultSchema,
} from './results.ts'

export const LINKEDIN_ATOMIC_READ_MAX_RECEIPT_BYTES = 512 * 1024

/** Ties a receipt to what was read, and to the server's invocation that asked for it. */
export type AtomicReadRequestIdentity = z.infer<typeof linkedinAtomicReadRequestIdentitySchema>
export const linkedinAtomicReadRequestIdentitySchema = z.strictObject({
  providerRequestHash: sha256Digest,
  invocationBinding: sha256Digest,
})

/** Reports to the server how an atomic read ended. */
export type TerminalReceipt = z.infer<typeof linkedinAtomicReadTerminalReceiptSchema>
export const linkedinAtomicReadTerminalReceiptSchema = z
  .discriminatedUnion('status', [
    z.strictObject({
      status: z.literal('done'),
      operation: linkedinAtomicReadOperationSchema,
      resultJson: linkedinAtomicReadSuccessResultSchema,
      errorCode: z.null(),
      requestIdentity: linkedinAtomicReadRequestIdentitySchema.optional(),
    }),
    z.strictObject({
      status: z.literal('failed'),
      operation: linkedinAtomicReadOperationSchema.nullable(),
      resultJson: linkedinAtomicReadFailureResultSchema,
      errorCode: linkedinAtomicReadErrorCodeSchema,
      requestIdentity: linkedinAtomicReadRequestIdentitySchema.optional(),
    }),
  ])
  .refine(receipt => receipt.operation === receipt.resultJson.operation, {
    path: ['resultJson', 'operation'],
    error: 'terminal receipt operation does not match its result payload',
  })
  .refine(
    receipt => utf8ByteLength(JSON.stringify(receipt)) <= LINKEDIN_ATOMIC_READ_MAX_RECEIPT_BYTES,
    'terminal receipt exceeds the shared 512 KiB wire bound',
  )

export type BoundTerminalReceipt = TerminalReceipt & { requestIdentity: AtomicReadRequestIdentity }
export const linkedinAtomicReadBoundTerminalReceiptSchema = linkedinAtomicReadTerminalReceiptSchema.refine(
  (receipt): receipt is BoundTerminalReceipt => receipt.requestIdentity !== undefined,
  { path: ['requestIdentity'], error: 'bound terminal receipt requires its provider request identity' },
)
