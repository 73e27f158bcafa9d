/*
 * Runs pairing attempts against a fake bridge and a fake clock. `pair` starts an attempt whose
 * host gives a fixed answer; a test then pushes states, advances time and compares the views
 * collected so far.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import type { DesktopWhatsAppState } from '@zenqo/contracts/whatsapp/session-state.ts'
import { expect, test } from 'vitest'
import { startPairing, type PairingView } from './pairing-attempt.ts'

const stateOf = (changes: Partial<DesktopWhatsAppState>): DesktopWhatsAppState => ({
  state: 'pairing',
  qrDataUrl: null,
  meJid: null,
  lastConnectedAt: null,
  pendingBatches: 0,
  error: null,
  ...changes,
})

function pair(answer: Partial<DesktopWhatsAppState>) {
  const time = createFakeTime()
  const views: PairingView[] = []
  let listener: (state: DesktopWhatsAppState) => void
  const respond = async () => stateOf(answer)
  startPairing(
    {
      whatsappConnect: respond,
      whatsappGetState: respond,
      whatsappDisconnect: respond,
      // Captures the listener so that `push` can speak for the host. Unsubscribing does nothing
      // here, so a late push still reaches the attempt, which has to ignore it by itself.
      onWhatsAppState(next) {
        listener = next
        return () => {}
      },
    },
    view => views.push(view),
    time,
  )
  return { time, views, push: (changes: Partial<DesktopWhatsAppState>) => listener(stateOf(changes)) }
}

test('a push before the answer is ignored, a code lifts the 30 s limit, and the attempt still expires', async () => {
  const { time, views, push } = pair({})
  // Nothing has been awaited yet, so the host's answer is still pending. Were this push applied,
  // the attempt would end at once as connected.
  push({ state: 'connected' })
  await time.advance(25_000)
  // Arrives at 25 s and cancels the 30 s limit. The next step leads to 179 s, one second short of
  // the 180 s deadline.
  push({ qrDataUrl: 'data:,' })
  await time.advance(154_000)
  expect(views).toEqual([{ kind: 'loading' }, { kind: 'qr', src: 'data:,' }])
  await time.advance(1000)
  push({ state: 'connected' })
  expect(views.slice(2)).toEqual([{ kind: 'error', reason: 'expired' }])
})

// An empty answer stays at `loading` until the 30 s limit ends it. In the next two cases the error
// outranks the code beside it, and in the last the negative `pendingBatches` makes the whole state
// fail to parse, code or not.
test.each([
  [{}, 'unavailable'],
  [{ qrDataUrl: 'data:,', error: 'qr_expired' }, 'expired'],
  [{ qrDataUrl: 'data:,', error: 'not_signed_in' }, 'failed'],
  [{ pendingBatches: -1, qrDataUrl: 'data:,' }, 'unavailable'],
])('the state %o ends as "%s"', async (answer, reason) => {
  const { time, views } = pair(answer)
  await time.advance(30_000)
  expect(views.at(-1)).toEqual({ kind: 'error', reason })
})
