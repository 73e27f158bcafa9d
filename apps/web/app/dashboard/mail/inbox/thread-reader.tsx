import { type ComponentProps, type ComponentType, lazy, Suspense, useState } from 'react'
import type { ThreadDetail } from '../thread/thread-detail.tsx'

type ReaderProps = ComponentProps<typeof ThreadDetail>

let loaded: ComponentType<ReaderProps> | undefined

async function load() {
  loaded = (await import('../thread/thread-detail.tsx')).ThreadDetail
  return { default: loaded }
}
const LazyReader = lazy(load)

/** The reader brings the editor with it, so it loads after the list, once the page is idle. Returns the cancel. */
export function preloadThreadReader(): () => void {
  // Opening a thread loads it again, and reports a failure.
  const handle = requestIdleCallback(() => void load().catch(() => {}))
  return () => cancelIdleCallback(handle)
}

export function ThreadReader(props: ReaderProps) {
  // `lazy` suspends once even for a module that is there, and React then holds the content back for 300 ms.
  const [Reader] = useState(() => loaded ?? LazyReader)
  return (
    <div className="flex h-full flex-col">
      <Suspense>
        <Reader {...props} />
      </Suspense>
    </div>
  )
}
