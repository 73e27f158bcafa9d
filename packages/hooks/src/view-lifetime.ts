import { useEffect, useInsertionEffect, useRef, useState, type DependencyList, type EffectCallback } from 'react'

/**
 * A signal that aborts when the view really unmounts. Hiding a retained view runs every effect's cleanup but leaves
 * this signal alone, so running work can take it and ask `aborted` before it reports back.
 */
export function useViewLifetime(): AbortSignal {
  const [controller] = useState(() => new AbortController())
  const isMounted = useRef(false)
  // Insertion effects are the only ones that neither `Activity` nor strict mode disconnects.
  useInsertionEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
      // Deferred, because listeners may set state, and because a hot reload runs the effect again at once.
      queueMicrotask(() => isMounted.current || controller.abort())
    }
  }, [controller])
  return controller.signal
}

/** Like `useEffect`, but it keeps running while the view is hidden: only new `deps` or a real unmount clean it up. */
export function useLifetimeEffect(effect: EffectCallback, deps: DependencyList): void {
  const lifetime = useViewLifetime()
  const running = useRef<{ deps: DependencyList; stop: () => void } | null>(null)
  useEffect(() => {
    if (running.current?.deps.every((value, index) => Object.is(value, deps[index]))) return
    running.current?.stop()
    const cleanup = effect()
    const stop = () => {
      lifetime.removeEventListener('abort', stop)
      cleanup?.()
    }
    lifetime.addEventListener('abort', stop)
    running.current = { deps, stop }
  })
}
