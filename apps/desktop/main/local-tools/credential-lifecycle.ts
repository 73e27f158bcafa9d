/** Ends what was begun under a device credential that is no longer the current one. */
export class MacLocalToolCredentialLifecycle {
  #generation = 0
  #controller = new AbortController()

  generation(): number {
    return this.#generation
  }

  /** A signal that aborts at the next transition; null when that has already happened. */
  begin(expectedGeneration: number): AbortSignal | null {
    return expectedGeneration === this.#generation ? this.#controller.signal : null
  }

  /** For every provisioning and every revocation. */
  transition(): void {
    this.#generation += 1
    this.#controller.abort()
    this.#controller = new AbortController()
  }
}
