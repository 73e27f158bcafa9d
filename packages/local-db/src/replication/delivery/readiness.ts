/** Something that others wait for. Its first outcome counts. */
export class Readiness {
  /** A failure may go unheard. */
  readonly reached: Promise<void>
  #settle!: { reach: () => void; fail: (error: Error) => void }
  #isSettled = false

  constructor() {
    this.reached = new Promise((reach, fail) => (this.#settle = { reach, fail }))
    this.reached.catch(() => {})
  }

  get isSettled() {
    return this.#isSettled
  }

  reach() {
    this.#isSettled = true
    this.#settle.reach()
  }

  fail(error: Error) {
    this.#isSettled = true
    this.#settle.fail(error)
  }
}
