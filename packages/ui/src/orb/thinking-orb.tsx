import { useEffect, useRef, type ComponentProps } from 'react'
import { REDUCED_MOTION_QUERY } from '../appearance/media-query.ts'
import { useMediaQuery } from '../appearance/use-media-query.ts'
import { paintFrame } from './frame.ts'
import type { GravityRequest } from './gravity/gravity-options.ts'
import { attachGravity } from './gravity/gravity.ts'
import { scaleCounts, scaleRadii, type OrbOptions } from './options.ts'
import { LABELS, type OrbState } from './orb-state.ts'
import { useResolvedDark, type OrbTheme } from './orb-theme.ts'
import { MODE_FRAMES, resolvePreset, type FrameGenerator, type OrbSize } from './presets.ts'
import { runOrb, STILL_SECONDS } from './run-orb.ts'
import { parseTint } from './tint.ts'

const MAX_PIXEL_RATIO = 2

interface ThinkingOrbProps extends Omit<ComponentProps<'canvas'>, 'ref' | 'color'> {
  /** Default: "working". */
  state?: OrbState
  /** Width and height in pixels. Default: 64. */
  size?: OrbSize
  /** "auto" follows the surroundings. Default: "auto". */
  theme?: OrbTheme
  /** Factor on the figure's own speed. Default: 1. */
  speed?: number
  /** Whether to show one still picture. Default: false. */
  paused?: boolean
  /** A colour such as "#1af" or "rgb(17, 170, 255)". Default: the theme's ink. */
  color?: string
  /** Factor on the number of elements. Default: 1. */
  dots?: number
  /** Factor on their size. Default: 1. */
  dotSize?: number
  /** Values that win over the figure's own. */
  opts?: Partial<OrbOptions>
  /** Draws another figure. */
  frame?: FrameGenerator
  /** Lets the orb pull at the pointer. */
  gravity?: GravityRequest
}

/** A small moving figure that stands for work in progress. */
export function ThinkingOrb({
  state = 'working',
  size = 64,
  theme = 'auto',
  speed = 1,
  paused = false,
  color,
  dots = 1,
  dotSize = 1,
  opts,
  frame,
  gravity,
  style,
  ...attributes
}: ThinkingOrbProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const dark = useResolvedDark(theme, canvas)
  const reduced = useMediaQuery(REDUCED_MOTION_QUERY)
  const overrides = JSON.stringify(opts ?? {})
  const pull = JSON.stringify(gravity ?? null)

  useEffect(() => {
    const context = canvas.current?.getContext('2d')
    if (!context) return
    const preset = resolvePreset(state, size)
    const generate = frame ?? MODE_FRAMES[preset.mode]
    const options = { ...scaled(preset.opts, dots, dotSize), ...(JSON.parse(overrides) as Partial<OrbOptions>) }
    const tint = parseTint(color)

    const ratio = Math.min(MAX_PIXEL_RATIO, globalThis.devicePixelRatio || 1)
    context.canvas.width = context.canvas.height = Math.round(size * ratio)
    const draw = (seconds: number) => {
      context.setTransform(ratio, 0, 0, ratio, 0, 0)
      context.clearRect(0, 0, size, size)
      paintFrame(context, generate(size, seconds, options), dark, tint)
    }

    if (reduced) return draw(STILL_SECONDS)
    return runOrb({ canvas: context.canvas, paused, draw: seconds => draw(seconds * preset.speed * speed) })
  }, [state, size, dark, speed, paused, reduced, color, dots, dotSize, overrides, frame])

  useEffect(() => {
    const request = JSON.parse(pull) as GravityRequest | null
    if (request && canvas.current) return attachGravity(canvas.current, request)
  }, [pull])

  return (
    <canvas
      ref={canvas}
      role="img"
      aria-label={LABELS[state]}
      {...attributes}
      style={{ display: 'block', width: size, height: size, ...style }}
    />
  )
}

function scaled(options: OrbOptions, dots: number, dotSize: number): OrbOptions {
  const counted = dots === 1 ? options : scaleCounts(options, Math.max(0.1, dots))
  return dotSize === 1 ? counted : scaleRadii(counted, Math.max(0.1, dotSize))
}
