import type { Time } from '@zenqo/contracts/time.ts'

/** Aborts an exchange with a server that has sent nothing for `limitMs`, however long the whole of it takes. */
export function createSilenceLimit(time: Pick<Time, 'after'>, limitMs: number) {
  const tooLong = new AbortController()
  const start = () => time.after(limitMs, () => tooLong.abort(new Error('The server fell silent.')))
  let timer = start()
  return {
    signal: tooLong.signal,
    /** Begins to count again at each piece. */
    async *watch(body: AsyncIterable<Uint8Array>) {
      for await (const piece of body) {
        timer.cancel()
        timer = start()
        yield piece
      }
    },
    stop: () => timer.cancel(),
  }
}
