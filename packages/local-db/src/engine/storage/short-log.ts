import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { EngineStorage } from './engine-storage.ts'

/** The backend keeps about this much in any case. */
const SHORT_BYTES = 2 * 1024 * 1024
/** While writing goes on, the log may grow so far. */
const LONG_BYTES = 16 * 1024 * 1024
const QUIET_MS = 3000

/**
 * At every start the backend goes through its log since the last checkpoint, and by itself it makes none while it runs.
 * So `makeCheckpoint` is called once the log has grown and no saves have come for a while.
 */
export function withShortLog(storage: EngineStorage, time: Time, makeCheckpoint: () => void): EngineStorage {
  let timer: Timer | null = null
  return {
    ...storage,
    async flush() {
      await storage.flush()
      const logBytes = storage.logBytes()
      if (logBytes <= SHORT_BYTES || (timer && logBytes > LONG_BYTES)) return
      timer?.cancel()
      timer = time.after(QUIET_MS, () => {
        timer = null
        makeCheckpoint()
      })
    },
    close() {
      timer?.cancel()
      return storage.close()
    },
  }
}
