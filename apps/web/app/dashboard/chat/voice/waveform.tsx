/*
 * Draws levels in two ways: a canvas that scrolls while a recording runs, and an SVG of stored
 * peaks that shows progress and takes seeks. Both use the same bar sizes and height rule. The live
 * bars also produce data, since each new one reports its smoothed level to the caller.
 */
import { useEffect, useEffectEvent, useRef, type PointerEvent } from 'react'
import { clampUnit } from './levels.ts'

const VOICE_BARS = {
  height: 28,
  barWidth: 3,
  step: 5,
  floor: 4,
  intervalMs: 70,
  baseOpacity: 0.26,
  levelOpacity: 0.5,
  restOpacity: 0.3,
  playedOpacity: 0.9,
  tailFade: 12,
}
const { height, barWidth, step, intervalMs } = VOICE_BARS

/**
 * Level 0 still gives 4 pixels, 0.5 gives 14 and 1 gives 28.
 */
const barHeight = (level: number) => Math.max(VOICE_BARS.floor, Math.round(clampUnit(level) * height))

interface VoiceBarsProps {
  running: boolean
  level: () => number
  /** Gets the smoothed level of each new bar. */
  onLevel: (value: number) => void
}

/** The input level of a running recording, gliding to the left. */
export function VoiceBars({ running, level, onLevel }: VoiceBarsProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // An effect event sees the latest level and onLevel without being a dependency, so new callbacks
  // don't restart the loop and empty the bars.
  const nextBar = useEffectEvent((previous: number) => {
    // Averaging with the previous bar softens jumps: a steady 1 after silence gives 0.5, 0.75,
    // 0.875.
    const smoothed = clampUnit((previous + level()) / 2)
    onLevel(smoothed)
    return smoothed
  })
  useEffect(() => {
    if (!running) return
    const element = canvas.current!
    let bars: number[] = []
    let lastBarAt = performance.now()
    let frame = requestAnimationFrame(function draw(now) {
      // Adds a bar per 70 ms whatever the frame rate. A 200 ms gap adds two and carries 60 ms
      // over, so the reported levels stay evenly spaced in time.
      for (; now - lastBarAt >= intervalMs; lastBarAt += intervalMs) bars.unshift(nextBar(bars[0] ?? 0))
      bars = bars.slice(0, Math.ceil(element.clientWidth / step) + 2)
      // The rest of the interval becomes a shift: 35 ms is half a step, 2.5 pixels.
      drawBars(element, bars, ((now - lastBarAt) / intervalMs) * step)
      frame = requestAnimationFrame(draw)
    })
    return () => cancelAnimationFrame(frame)
  }, [running])
  return <canvas ref={canvas} aria-hidden="true" className="w-0 flex-1 text-ink-1" style={{ height }} />
}

/** `bars` begin with the newest. */
function drawBars(canvas: HTMLCanvasElement, bars: readonly number[], shift: number) {
  const width = canvas.clientWidth
  const context = canvas.getContext('2d')
  if (!context || width === 0) return
  // Setting the size also clears the canvas and its transform.
  canvas.width = width * devicePixelRatio
  canvas.height = height * devicePixelRatio
  context.scale(devicePixelRatio, devicePixelRatio)
  context.fillStyle = getComputedStyle(canvas).color
  for (const [age, value] of bars.entries()) {
    // A new bar starts just outside the right edge. After a full step of 5 it stands where age 1
    // begins, so the motion has no jump.
    const x = width - shift - step * age
    const center = x + barWidth / 2
    // Bars fade over the left quarter and the last 12 pixels on the right. At a width of 200, a
    // center at 25 or 194 gives half opacity.
    const edgeFade = Math.min(clampUnit(center / (width / 4)), clampUnit((width - center) / VOICE_BARS.tailFade))
    context.globalAlpha = (VOICE_BARS.baseOpacity + VOICE_BARS.levelOpacity * value) * edgeFade
    context.beginPath()
    context.roundRect(x, (height - barHeight(value)) / 2, barWidth, barHeight(value), barWidth / 2)
    context.fill()
  }
}

interface VoicePeaksProps {
  peaks: readonly number[]
  /**
   * From 0 to 1. A bar counts as played once this reaches its middle, so 0.5 marks 24 of 48 bars.
   */
  progress: number
  onSeek: (fraction: number) => void
}

/** A recording's waveform. Pressing or dragging on it seeks. */
export function VoicePeaks({ peaks, progress, onSeek }: VoicePeaksProps) {
  // 48 peaks take 47 * 5 + 3 = 238 pixels; without peaks the result would be -2, hence the lower
  // bound.
  const width = Math.max(0, (peaks.length - 1) * step + barWidth)
  function seek({ currentTarget, clientX }: PointerEvent) {
    const box = currentTarget.getBoundingClientRect()
    // Measured on the rendered box, because the SVG may be squeezed below its own width.
    if (box.width > 0) onSeek(clampUnit((clientX - box.left) / box.width))
  }
  return (
    <svg
      aria-hidden="true"
      width={width}
      height={height}
      viewBox={`0 0 ${width} ${height}`}
      preserveAspectRatio="none"
      className="max-w-full cursor-pointer touch-none fill-current"
      onPointerDown={event => {
        // Capturing keeps the moves coming when a drag leaves the waveform; the clamp then holds
        // the seek at either end.
        event.currentTarget.setPointerCapture(event.pointerId)
        seek(event)
      }}
      onPointerMove={event => event.buttons > 0 && seek(event)}
    >
      {peaks.map((peak, index) => (
        <rect
          key={index}
          x={index * step}
          y={(height - barHeight(peak / 100)) / 2}
          width={barWidth}
          height={barHeight(peak / 100)}
          rx={barWidth / 2}
          opacity={(index + 0.5) / peaks.length <= progress ? VOICE_BARS.playedOpacity : VOICE_BARS.restOpacity}
        />
      ))}
    </svg>
  )
}
