import { useRef, useState } from 'react'

/** Runs one action at a time: `run` ignores a call while another is in flight, even within the same render. */
export function useBusy() {
  const [busy, setBusy] = useState(false)
  const isRunning = useRef(false)
  async function run(action: () => Promise<unknown>): Promise<void> {
    if (isRunning.current) return
    isRunning.current = true
    setBusy(true)
    try {
      await action()
    } finally {
      isRunning.current = false
      setBusy(false)
    }
  }
  return { busy, run }
}
