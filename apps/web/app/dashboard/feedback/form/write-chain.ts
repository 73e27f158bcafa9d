type Write = () => Promise<void>

/** Runs writes one after the other, so that a draft save never overtakes a clear or a queue. */
export function createWriteChain() {
  let last: Promise<void> = Promise.resolve()
  /** The last write, while it is a save that has not started. */
  let waitingSave: { write: Write } | null = null

  function add(write: Write): Promise<void> {
    waitingSave = null
    const done = last.then(write)
    // Its caller gets the failure; the chain goes on.
    last = done.catch(() => {})
    return done
  }

  return {
    add,
    /** Replaces a save that has not started: each can carry megabytes, and there is one for every key. */
    save(write: Write) {
      if (waitingSave) return void (waitingSave.write = write)
      const save = { write }
      void add(() => {
        if (waitingSave === save) waitingSave = null
        return save.write()
      })
      waitingSave = save
    },
  }
}
