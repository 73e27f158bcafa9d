import { err } from '@zenqo/contracts/result.ts'
import type { VoyagerClient } from '../linkedin/voyager/client.ts'
import { type DaemonContext, needsReconnect } from './context.ts'

export type MemberRead = ReturnType<VoyagerClient['fetchSelfRealtimeContextStrict']>

/**
 * Asks LinkedIn who is signed in. A session can expire without its cookie changing, which no probe would notice, so a
 * 401 here reports the checkpoint.
 */
export async function readMember(context: Pick<DaemonContext, 'engine' | 'status'>): MemberRead {
  if (needsReconnect(context)) return err({ kind: 'unauthorized' })
  const member = await context.engine.client.fetchSelfRealtimeContextStrict()
  const isExpired = !member.ok && member.error.kind === 'unauthorized'
  // A sign-in page has raised a checkpoint of its own, with the better reason.
  if (isExpired && !needsReconnect(context)) context.engine.session.requestReauth('expired')
  return member
}
