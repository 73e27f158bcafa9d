import type { LinkedInReadiness } from '@zenqo/contracts/desktop/daemon-status.ts'
import { shortDigest } from '../sha256.ts'
import type { ProbeOptions } from '../voyager/client.ts'
import type { MemberProbe, MemberProbeResult } from './member-probe.ts'
import type { LinkedInSessionPort } from './session-port.ts'

/** The fingerprint tells one sign-in from the next without holding the cookie. */
export type SessionPresence = { kind: 'absent' | 'unavailable' } | { kind: 'present'; fingerprint: string }

export interface LinkedInSessionReadiness {
  /** Whether there is a session cookie. Sends nothing. */
  credentials(): Promise<SessionPresence>
  /** Whether LinkedIn accepts the session. */
  probe(options?: ProbeOptions): Promise<LinkedInReadiness>
}

const VERDICTS: Record<MemberProbeResult['kind'], LinkedInReadiness> = {
  member: 'ready',
  expired: 'not-ready',
  restricted: 'not-ready',
  inconclusive: 'unknown',
}

export const authCookieValue = (cookieString: string) => /(?:^|;\s*)li_at=([^;]*)/.exec(cookieString)?.[1] || null

export function createSessionReadiness(deps: {
  session: Pick<LinkedInSessionPort, 'readCredentials'>
  probe: MemberProbe
}): LinkedInSessionReadiness {
  return {
    async credentials() {
      const read = await deps.session.readCredentials()
      if (!read.ok) return { kind: read.error.kind === 'no-session' ? 'absent' : 'unavailable' }
      const cookie = authCookieValue(read.data.cookieString)
      return cookie ? { kind: 'present', fingerprint: shortDigest(cookie) } : { kind: 'absent' }
    },
    async probe(options) {
      const read = await deps.session.readCredentials()
      if (!read.ok) return read.error.kind === 'no-session' ? 'not-ready' : 'unknown'
      return VERDICTS[(await deps.probe.probe(options)).kind]
    },
  }
}
