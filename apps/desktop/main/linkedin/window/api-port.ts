import type { RunFetchResult } from '@zenqo/contracts/desktop/linkedin-fetch.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import { bodyOf, type LinkedInHttpPort, synthetic, SYNTHETIC_STATUS } from '../http-port.ts'
import { classifyLinkedInAuthShell } from './auth-shell.ts'
import type { LoadLimit } from './feed-loader.ts'
import type { RunFetch } from './run-fetch.ts'

const CHECKPOINT_PATH = /\/(checkpoint|authwall|login|uas\/login)(\/|$)/i

/** Whether LinkedIn asks for a sign-in or a security check at this URL. */
export const isCheckpointUrl = (url: string) => CHECKPOINT_PATH.test(parseUrl(url)?.pathname ?? '')

export function createMacLinkedInApiPort(deps: {
  runFetch: RunFetch
  /** Resolves with false when the limit came first. */
  ensureOnLinkedIn: (limit: LoadLimit) => Promise<boolean>
  /** Gets the URL of a checkpoint or sign-in page. */
  onCheckpoint?: (url: string) => void
}): LinkedInHttpPort {
  return {
    async fetch(request) {
      if (!(await deps.ensureOnLinkedIn(request))) return synthetic(SYNTHETIC_STATUS.incomplete)
      const result = await deps.runFetch(request)
      if (result.error) return synthetic(SYNTHETIC_STATUS.incomplete)

      const { status, ok, finalUrl, redirected, contentType, text } = result
      // A 403 passes as it came, for the client to tell a challenge from a plain refusal.
      const wall = status === 403 ? null : classifyWall(result)
      if (!wall) return { status, ok, ...(finalUrl && { finalUrl }), redirected, contentType, ...bodyOf(text) }
      deps.onCheckpoint?.(finalUrl || request.url)
      return synthetic(SYNTHETIC_STATUS[wall])
    },
  }
}

function classifyWall({ text, finalUrl }: RunFetchResult): 'checkpoint' | 'signInWall' | null {
  const page = classifyLinkedInAuthShell(text)
  if (!page && !isCheckpointUrl(finalUrl)) return null
  return page === 'checkpoint' || /\/checkpoint(\/|$)/i.test(finalUrl) ? 'checkpoint' : 'signInWall'
}
