import { useLayoutEffect, useState } from 'react'
import { z } from 'zod'
import { useViewActive } from '../navigation/retained-views.tsx'
import { useRouteStateRegistration } from '../navigation/route-state.ts'
import { useLatest } from '../navigation/use-latest.ts'
import { createWindowPlace, type VirtualWindow } from './place/window-place.ts'

const SavedAnchor = z.object({
  index: z.int().min(0),
  relative: z.number(),
  id: z.string().nullable().catch(null),
  following: z.array(z.string()).catch([]),
  preceding: z.array(z.string()).catch([]),
})

export interface VirtualWindowOptions extends Omit<VirtualWindow, 'active'> {
  /** The list's place is saved under this name. It must not change: for another list, mount the component again. */
  name: string
}

/** Brings a long list back to where the user left it, also when rows came or went meanwhile. */
export function useVirtualWindow({ name, ...list }: VirtualWindowOptions) {
  const active = useViewActive()
  const latest = useLatest({ ...list, active })
  const [place] = useState(() => createWindowPlace(() => latest.current))
  useRouteStateRegistration({
    key: `viewport.${name}`,
    capture: place.capture,
    restore(value) {
      const saved = SavedAnchor.safeParse(value).data
      if (saved) place.restoreSaved(saved)
    },
  })
  useLayoutEffect(() => place.restore())
  return { observe: place.observe, restore: place.restore, active }
}
