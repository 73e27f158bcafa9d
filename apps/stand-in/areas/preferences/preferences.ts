import { z } from 'zod'
import { defineRecord } from '../../records/records.ts'

export const Preferences = z.object({ timezone: z.string(), timezoneMode: z.enum(['automatic', 'manual']) })
export const savedPreferences = defineRecord<z.infer<typeof Preferences>>('preferences', {
  timezone: 'UTC',
  timezoneMode: 'automatic',
})
