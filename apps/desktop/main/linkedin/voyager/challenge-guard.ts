import { bodyOf, type LinkedInHttpPort } from '../http-port.ts'
import { readResponseReceipt } from '../profiles/read-receipt.ts'
import { ChallengeError, ReadsPausedError } from '../voyager-error.ts'

export interface ChallengeLatch {
  recordChallenge?: (() => Promise<void>) | undefined
  /** True while background reads are paused after a challenge. */
  challengeBlocked?: (() => Promise<boolean>) | undefined
}

/** A port that sends nothing while the latch is set, and sets it when LinkedIn answers with a challenge. */
export function guardAgainstChallenge(http: LinkedInHttpPort, latch: ChallengeLatch): LinkedInHttpPort {
  return {
    async fetch(request) {
      if (await latch.challengeBlocked?.()) throw new ReadsPausedError('challenge')
      const response = await http.fetch(request)
      if (response.status !== 403) return response

      const body = await response.text()
      const receipt = readResponseReceipt(response, body)
      if (receipt.classification !== 'challenge') return { ...response, ...bodyOf(body) }
      // The latch holds in memory even when it cannot be stored, and the caller must learn of the challenge either way.
      await latch.recordChallenge?.().catch(() => {})
      throw new ChallengeError(receipt)
    },
  }
}
