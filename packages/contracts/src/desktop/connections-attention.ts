import { z } from 'zod'
import { boundedText, timestamp, uuid } from '../fields.ts'

export const AttentionProvider = z.enum([
  'linkedin',
  'whatsapp',
  'gmail',
  'outlook',
  'notion',
  'slack',
  'granola',
  'mcp',
])
export type AttentionProvider = z.infer<typeof AttentionProvider>

/** The page's summary of the user's connections, for the menu bar to show while no window is open. */
export const DesktopAttention = z.object({
  userId: uuid,
  /** The page has loaded the connections, and its last refresh did not fail. */
  ready: z.boolean(),
  syncing: z.boolean(),
  lastSyncedAt: timestamp.nullable(),
  /** One for each connection that needs the user. */
  issues: z
    .array(z.object({ key: boundedText(1, 200), label: boundedText(1, 240), provider: AttentionProvider }))
    .max(100),
})
export type DesktopAttention = z.infer<typeof DesktopAttention>
