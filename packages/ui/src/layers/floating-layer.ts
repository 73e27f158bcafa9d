import { createContext, use, type CSSProperties } from 'react'

type LayerRole = 'base' | 'raised' | 'rail' | 'popover' | 'sheet' | 'toast'

/** Where the floating layer around a view stacks, as a style expression. */
export const FloatingLayerContext = createContext('var(--layer-base)')

/**
 * Where a new layer stacks: at its role's place, and always above the layer it was opened in. An explicit
 * `override` wins, unless it is "auto".
 */
export function useFloatingLayer(role: LayerRole, override?: string | number): string {
  const parent = use(FloatingLayerContext)
  if (override !== undefined && override !== 'auto') return String(override)
  return `max(var(--layer-${role}), ${parent} + 1)`
}

/** Gives everything in a portal its layer's place; the elements take it with `z-(--zenqo-floating-layer)`. */
export const layerStyle = (layer: string): CSSProperties => ({ ['--zenqo-floating-layer' as string]: layer })
