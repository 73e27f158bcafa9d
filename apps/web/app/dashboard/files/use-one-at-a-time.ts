import { useState } from 'react'

/** Ignores calls while an earlier one runs. `running` holds that call's argument. */
export function useOneAtATime<Argument = void>(work: (argument: Argument) => Promise<unknown>) {
  const [call, setCall] = useState<{ argument: Argument } | null>(null)
  function run(argument: Argument) {
    if (call) return
    setCall({ argument })
    void work(argument).finally(() => setCall(null))
  }
  return { run, isBusy: call !== null, running: call?.argument }
}
