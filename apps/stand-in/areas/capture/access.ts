import { defineRecord } from '../../records/records.ts'

/** Whether the user's devices may read LinkedIn. Revoking and reconnecting switch it. */
export const linkedInAccess = defineRecord('capture.linkedin-access', true)
