import { PREEMPTED_MESSAGE } from '@zenqo/contracts/desktop/linkedin-fetch.ts'
import type { LinkedInHttpPort } from './http-port.ts'

/** "foreground" is work that the user waits for; "maintenance" is everything else. */
type ProviderLane = 'foreground' | 'maintenance'

interface ProviderLease {
  lane: ProviderLane
  controller: AbortController
}

/** Lets one piece of work use LinkedIn at a time. Foreground work aborts maintenance and goes first. */
export class MacProviderAccessArbiter {
  #active: ProviderLease | null = null
  readonly #waiters: { lease: ProviderLease; resume: () => void }[] = []

  async run<Value>(lane: ProviderLane, operation: (signal: AbortSignal) => Promise<Value>): Promise<Value> {
    const lease = { lane, controller: new AbortController() }
    await this.#acquire(lease)
    try {
      return await operation(lease.controller.signal)
    } finally {
      this.#release()
    }
  }

  async #acquire(lease: ProviderLease) {
    if (!this.#active) {
      this.#active = lease
      return
    }
    if (lease.lane === 'foreground' && this.#active.lane === 'maintenance') {
      this.#active.controller.abort(new DOMException(PREEMPTED_MESSAGE, 'AbortError'))
    }
    await new Promise<void>(resume => this.#waiters.push({ lease, resume }))
  }

  #release() {
    const foreground = this.#waiters.findIndex(({ lease }) => lease.lane === 'foreground')
    const [next] = this.#waiters.splice(foreground === -1 ? 0 : foreground, 1)
    this.#active = next?.lease ?? null
    next?.resume()
  }
}

/** A port that holds the lease for each single request. */
export function withMacProviderLease(
  port: LinkedInHttpPort,
  arbiter: MacProviderAccessArbiter,
  lane: ProviderLane,
): LinkedInHttpPort {
  return { fetch: request => arbiter.run(lane, signal => port.fetch({ ...request, signal })) }
}
