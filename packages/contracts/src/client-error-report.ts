import { z } from 'zod'

export const CLIENT_ERROR_PATH = '/api/telemetry/client-error'

/** Reports a failure to the server, without any of the user's data. */
export const clientErrorReport = z.strictObject({
  action: z
    .string()
    .max(80)
    .regex(/^[a-z][a-z0-9]*(?:[._-][a-z0-9]+){0,5}$/i),
  error_code: z.string().regex(/^[a-z][a-z0-9_]{0,47}$/i),
  platform: z.enum(['web', 'mac', 'ios']),
  app_version: z
    .string()
    .max(24)
    .regex(/^\d+(?:\.\d+){0,3}$/)
    .exactOptional(),
  app_build: z.int().min(0).max(10_000_000).exactOptional(),
})
