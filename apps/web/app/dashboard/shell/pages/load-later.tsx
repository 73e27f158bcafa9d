import { lazy, Suspense, useState, type ComponentType } from 'react'

export type LaterView = ComponentType & {
  /** Loads the code before anybody needs it. Then the view shows at once. */
  preload(): void
}

/** A view whose code comes when it is first shown. */
export function loadLater(load: () => Promise<{ default: ComponentType }>): LaterView {
  let loaded: ComponentType | null = null
  const loading = async () => {
    const module = await load()
    loaded = module.default
    return module
  }
  const Lazy = lazy(loading)
  function Later() {
    // A view that began to load goes on as it is.
    const [View] = useState(() => loaded ?? Lazy)
    return (
      <Suspense>
        <View />
      </Suspense>
    )
  }
  // What fails to load is tried again when it is shown.
  return Object.assign(Later, { preload: () => void loading().catch(() => {}) })
}
