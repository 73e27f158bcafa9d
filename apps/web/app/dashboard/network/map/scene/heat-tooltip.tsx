/*
 * Follows the pointer over the map and shows the name and head count of the heat beneath it. Each
 * move asks the scene for a hit, and a miss clears the tooltip, as do leaving the map and using
 * the wheel.
 */
import { type RefObject, useEffect, useState } from 'react'
import { peopleCount } from '../tiles/copy.ts'
import type { Scene } from './scene.ts'

/** Names the spot of heat under the pointer. */
export function HeatTooltip({ scene, container }: { scene: Scene; container: RefObject<HTMLElement | null> }) {
  const [tooltip, setTooltip] = useState<{ x: number; y: number; text: string } | null>(null)
  useEffect(() => {
    const element = container.current!
    function follow({ pageX, pageY, clientX, clientY }: PointerEvent) {
      // The hit test takes page coordinates, while the tooltip is placed relative to the
      // container, hence the subtraction of its corner from the client coordinates.
      const hit = scene.heatHit({ x: pageX, y: pageY })
      const { left, top } = element.getBoundingClientRect()
      setTooltip(hit && { x: clientX - left, y: clientY - top, text: `${hit.title} · ${peopleCount(hit.count)}` })
    }
    // One abort removes all three listeners when the scene changes or the tooltip unmounts.
    const controller = new AbortController()
    const options = { signal: controller.signal, passive: true }
    element.addEventListener('pointermove', follow, options)
    for (const type of ['pointerleave', 'wheel']) element.addEventListener(type, () => setTooltip(null), options)
    return () => controller.abort()
  }, [scene, container])
  if (!tooltip) return null
  return (
    <div
      role="tooltip"
      className="type-caption pointer-events-none absolute -translate-x-1/2 -translate-y-[calc(100%+14px)] rounded-pill bg-surface-3 px-2.5 py-1 font-medium whitespace-nowrap text-ink-1 shadow-popover"
      style={{ left: tooltip.x, top: tooltip.y }}
    >
      {tooltip.text}
    </div>
  )
}
