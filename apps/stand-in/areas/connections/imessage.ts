/*
 * Keeps the user's iMessage binding in one record, where null means unlinked, and lets the
 * application read or clear it.
 */
import type { Routes } from '../../http/routes.ts'
import { defineRecord } from '../../records/records.ts'
import type { AreaContext } from '../area.ts'

/** Without a `phone` it is the owner's number from the sample. */
export const iMessageBinding = defineRecord<{ status: 'active' | 'relink'; phone?: string } | null>(
  'connections.imessage',
  { status: 'active' },
)

export function readBinding({ record, owner }: AreaContext) {
  const binding = record(iMessageBinding).get()
  // Null passes through, so callers can tell an unlinked channel. The spread comes last, so a
  // stored `phone` replaces the owner's number, which is given without spaces.
  return binding && { phone: owner.phone.replaceAll(' ', ''), ...binding }
}

export const iMessageRoutes = (context: AreaContext): Routes => ({
  'GET /api/channels/imessage/link': context.signedIn(() => {
    const binding = readBinding(context)
    return Response.json({ state: binding?.status ?? 'none', binding, canUnlink: binding !== null })
  }),
  'DELETE /api/channels/imessage/link': context.signedIn(() => {
    context.record(iMessageBinding).set(null)
    return Response.json({ ok: true })
  }),
})
