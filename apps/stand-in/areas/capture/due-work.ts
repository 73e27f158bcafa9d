import type { Transaction } from '@electric-sql/pglite'
import type { FleetSync } from '@zenqo/contracts/devices/fleet.ts'
import { defineRecord } from '../../records/records.ts'
import type { AreaContext } from '../area.ts'
import { areCompaniesDue } from './companies.ts'
import { firstPass, progressOf } from './first-pass.ts'
import { findProfilesToRead } from './profiles.ts'

export const hasOwnProfile = defineRecord('capture.has-own-profile', false)

/** What the server asks of a device that polls: only what is still owed. */
export async function describeDueWork({ record }: AreaContext, transaction: Transaction): Promise<FleetSync> {
  const latest = record(firstPass).get()
  const open = latest && !progressOf(latest).complete ? latest : null
  const owed = {
    self: !record(hasOwnProfile).get(),
    connections: open?.sealed === false,
    profiles: (await findProfilesToRead(transaction, 1)).length > 0,
    companies: await areCompaniesDue(transaction),
  }
  return {
    due: Object.entries(owed).flatMap(([work, isOwed]) => (isOwed ? work : [])),
    ...(open && { pass: { sweepId: open.sweepId, sourceProfileUrn: open.sourceProfileUrn } }),
  }
}
