import type { KeyboardEvent, PointerEvent } from 'react'
import type { RailClass } from './rail-layout.ts'
import { draggedWidth, RAIL_SIZES, writePersistedWidth } from './rail-width.ts'

const KEY_STEPS_PX: Readonly<Record<string, number>> = { ArrowLeft: 16, ArrowRight: -16 }

export interface ResizeHandleProps {
  railClass: RailClass
  width: number
  onResize: (width: number) => void
}

export function ResizeHandle({ railClass, width, onResize }: ResizeHandleProps) {
  const { min, max } = RAIL_SIZES[railClass]
  if (min === max) return null

  function drag({ currentTarget, pointerId, clientX }: PointerEvent) {
    if (currentTarget.hasPointerCapture(pointerId)) onResize(draggedWidth(railClass, clientX, innerWidth))
  }
  function step({ key }: KeyboardEvent) {
    const change = KEY_STEPS_PX[key]
    if (!change) return
    const next = draggedWidth(railClass, innerWidth - width - change, innerWidth)
    onResize(next)
    writePersistedWidth(railClass, next)
  }
  return (
    <div
      role="separator"
      tabIndex={0}
      aria-label="Resize context panel"
      aria-orientation="vertical"
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={width}
      className="absolute inset-y-2 -left-2 w-2 cursor-col-resize outline-hidden select-none after:absolute after:inset-y-0 after:left-[3px] after:w-0.5 after:rounded-pill after:transition-colors hover:after:bg-hairline-strong focus-visible:after:bg-focus-ring active:after:bg-ink-5"
      // Capturing keeps the drag going over a mail's frame, which would swallow the moves.
      onPointerDown={event => event.currentTarget.setPointerCapture(event.pointerId)}
      onPointerMove={drag}
      onLostPointerCapture={() => writePersistedWidth(railClass, width)}
      onKeyDown={step}
    />
  )
}
