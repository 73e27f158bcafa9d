import { z } from 'zod'

/** What a development start passes to the host, as JSON in `ZENQO_SHELL`. A packaged application never reads it. */
export const DevelopmentSettings = z.strictObject({
  /** Path of a Chromium. */
  browser: z.string(),
  isHeadless: z.boolean(),
  isPackaged: z.boolean(),
  userDataDirectory: z.exactOptional(z.string()),
  remoteDebuggingPort: z.exactOptional(z.int()),
  /** From a real origin to the local address that answers for it. */
  origins: z.record(z.string(), z.string()),
})
export type DevelopmentSettings = z.infer<typeof DevelopmentSettings>
