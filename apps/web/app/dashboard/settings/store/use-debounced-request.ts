import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import { useEffect, useEffectEvent, useState } from 'react'

const DEBOUNCE_MS = 300

/**
 * Runs `request` once typing has paused, and returns its result for this very `query`; null until then, and for a null
 * query. `request` must turn its own failures into a result.
 */
export function useDebouncedRequest<Result>(
  query: string | null,
  request: (query: string, signal: AbortSignal) => Promise<Result>,
): Result | null {
  const [settled, setSettled] = useState<{ query: string; result: Result } | null>(null)
  const send = useEffectEvent(request)
  useEffect(() => {
    if (query === null) return
    const controller = new AbortController()
    const { signal } = controller
    void sleep(systemTime, DEBOUNCE_MS, signal).then(
      async () => {
        const result = await send(query, signal)
        if (!signal.aborted) setSettled({ query, result })
      },
      // The query changed before the pause ended.
      () => {},
    )
    return () => controller.abort()
  }, [query])
  return settled?.query === query ? settled.result : null
}
