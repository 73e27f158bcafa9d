import { z } from 'zod'

// Tool outputs that get a card without being action parts.

/** Work that a device does later. The mirror's `fleet_jobs` row with `jobId` says how far it is. */
export type PendingJob = z.infer<typeof pendingJobSchema>
export const pendingJobSchema = z.object({
  pending: z.literal(true),
  jobId: z.string(),
  jobKind: z.string(),
  summary: z.string(),
  landing: z.enum(['inbox', 'chat']),
  expected: z.enum(['seconds', 'minutes', 'when_a_device_wakes']),
})

/** The output of "errand". */
export type ErrandResult = z.infer<typeof errandResultSchema>
export const errandResultSchema = z.object({
  started: z.literal(true),
  errand: z.object({ ref: z.string().regex(/^[a-z0-9]{4,12}$/), title: z.string().regex(/\S/) }),
  settingUp: z.boolean().catch(false),
})

/** The output of "find_slots". Times arrive as display texts. */
export type SlotsResult = z.infer<typeof slotsResultSchema>
export const slotsResultSchema = z.object({
  /** "no_visibility" when no calendar can be read. */
  kind: z.string().optional(),
  slots: z.array(
    z.object({
      id: z.string(),
      label: z.string(),
      timeLabel: z.string().optional(),
      timezoneLabel: z.string().optional(),
      /** The words that follow "Book " in the user's next turn. */
      bookingPhrase: z.string().optional(),
    }),
  ),
  caveats: z.array(z.object({ detail: z.string() })).optional(),
  counterpartyName: z.string().nullish(),
  counterpartyTimezone: z.string().nullish(),
})
