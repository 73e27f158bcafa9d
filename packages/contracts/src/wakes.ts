import { z } from 'zod'

/** A moment at which Qiro comes back to the user. */
export const wakeViewSchema = z.object({
  id: z.string().min(1),
  kind: z.string().min(1),
  /** The standing instruction that owns it. Such a wake is paused instead of cancelled. */
  instructionId: z.guid().nullish(),
  /** ISO 8601. */
  at: z.string().min(1),
  /** `at` as the server words it. */
  local: z.string(),
  title: z.string(),
  preview: z.string().nullable(),
  setBy: z.enum(['you', 'Qiro']),
  /** The repetition, in words. */
  repeat: z.string().nullable(),
  watchUntil: z.string().nullable(),
  completable: z.boolean().default(false),
})
export type WakeView = z.infer<typeof wakeViewSchema>

export const wakeListSchema = z.object({ wakes: z.array(wakeViewSchema) })
export const movedWakeSchema = z.object({ wake: wakeViewSchema })
export const cancelledWakeSchema = z.object({ cancelled: z.literal(true) })
export const completedWakeSchema = z.object({ completed: z.literal(true) })
