import { synthetic } from '../http-port.ts'
import { readResponseReceipt } from '../profiles/read-receipt.ts'
import { readError } from '../voyager-error.ts'
import type { VoyagerClient } from '../voyager/client.ts'
import { profileOf, urnOf, uuidOf } from './payloads.ts'

/** A server's claims on `count` profiles. As on a real one, a claim is bound to the request that took it. */
export function createFakeClaims(count: number) {
  const waiting = Array.from({ length: count }, (_, index) => ({ id: uuidOf(index), profileUrn: urnOf(`id-${index}`) }))
  const byRequest = new Map<string, typeof waiting>()
  const applied = new Map<string, unknown>()
  return {
    applied,
    claim(requestId: string, limit = 25) {
      const claims = byRequest.get(requestId) ?? waiting.splice(0, limit)
      byRequest.set(requestId, claims)
      return { open: claims.filter(({ id }) => !applied.has(id)), done: claims.filter(({ id }) => applied.has(id)) }
    },
    apply(submissions: { id: string }[]) {
      for (const submission of submissions) if (!applied.has(submission.id)) applied.set(submission.id, submission)
    },
  }
}

/** Profile reads that all end with `status`, and the URNs of each request. */
export function createFakeReads(status = 200) {
  const batches: string[][] = []
  const receipt = readResponseReceipt({ ...synthetic(status), ok: status === 200 }, '')
  const fetchProfiles: VoyagerClient['fetchProfiles'] = async (urns, observe) => {
    batches.push([...urns])
    observe?.(receipt)
    if (status !== 200) throw readError(status)
    return urns.map(urn => ({ urn, status: 'available', profile: profileOf(urn.split(':').at(-1)!) }))
  }
  const fetchProfile: VoyagerClient['fetchProfile'] = async (name, observe) => {
    observe?.(receipt)
    return status === 200 ? profileOf(`${name}-married`) : null
  }
  return { batches, fetchProfiles, fetchProfile }
}

/** Stands for a crash: the promise never settles, and `cutOff` does. */
export function createCrash() {
  let crash!: () => void
  const cutOff = new Promise<'crashed'>(resolve => (crash = () => resolve('crashed')))
  return { cutOff, hang: () => new Promise<never>(crash) }
}
