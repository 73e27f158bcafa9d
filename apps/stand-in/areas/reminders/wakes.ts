import type { WakeView } from '@zenqo/contracts/wakes.ts'
import { defineRecords } from '../../records/records.ts'

/** Without `local`, which is worded in the user's time zone of the moment. */
export type Wake = Omit<WakeView, 'local'>

export const wakeRecords = defineRecords<Wake>('reminders.wakes')
