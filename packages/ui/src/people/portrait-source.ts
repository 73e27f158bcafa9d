import { createContext, useContext, useEffect, useState } from 'react'

/** Turns a portrait's source into an address that the page can show. */
export interface PortraitSourceResolver {
  /** Whether it takes care of this source. Any other is shown as it is. */
  accepts(source: string): boolean
  /** An address that is ready, so that the first paint has the picture. */
  peek?(source: string, pixels: number): string | null
  /** `pixels` is the wanted side, in pixels of the device. */
  load(source: string, pixels: number, signal: AbortSignal): Promise<PortraitResource | null>
}
export interface PortraitResource {
  src: string
  /** Gives the address up. */
  release(): void
}

const ResolverContext = createContext<PortraitSourceResolver | null>(null)
export const PersonAvatarSourceProvider = ResolverContext.Provider

/** For code that loads portraits ahead of their avatars. */
export const usePortraitSourceResolver = () => useContext(ResolverContext)

/** The address to show for a source; null while there is none. */
export function usePersonAvatarSource(source: string | null | undefined, pixels: number) {
  const resolver = useContext(ResolverContext)
  const handler = source && resolver?.accepts(source) ? resolver : null
  const ready = handler?.peek?.(source!, pixels) ?? null
  const needsLoad = handler !== null && ready === null
  const [loaded, setLoaded] = useState<{ source: string; pixels: number; src: string } | null>(null)

  useEffect(() => {
    if (!needsLoad || !source) return
    const stop = new AbortController()
    let held: PortraitResource | null = null
    handler.load(source, pixels, stop.signal).then(
      resource => {
        if (stop.signal.aborted) return resource?.release()
        held = resource
        setLoaded(resource && { source, pixels, src: resource.src })
      },
      () => {
        // The initials stay.
      },
    )
    return () => {
      stop.abort()
      held?.release()
      setLoaded(null)
    }
  }, [handler, needsLoad, source, pixels])

  if (!handler) return source
  if (ready !== null) return ready
  return loaded?.source === source && loaded?.pixels === pixels ? loaded.src : null
}
