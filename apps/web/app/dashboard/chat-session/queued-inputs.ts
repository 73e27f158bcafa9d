const MAX_INPUTS = 10

/** Uploaded files that go with the next typed message, from whichever composer it is sent. */
let queued: string[] = []

export const limitInputIds = (ids: readonly string[]) => [...new Set(ids)].slice(0, MAX_INPUTS)

export function queueInputsForNextMessage(ids: readonly string[]): void {
  queued = limitInputIds([...queued, ...ids])
}

export const takeQueuedInputs = (): string[] => queued.splice(0)
