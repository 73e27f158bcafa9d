import { PREVIEW_DOMAIN } from '@zenqo/contracts/deployment.ts'
import type { Stop } from '@zenqo/contracts/time.ts'

const SWITCH_KEY = 'zenqo:section-perf'
export const MAX_MEASUREMENTS = 200

export type Outcome = 'content' | 'empty' | 'error'

export interface Measurement {
  ready(outcome: Outcome): void
  cancel(): void
}

const INACTIVE: Measurement = { ready() {}, cancel() {} }
let started = 0

/** On for a window of a development or preview host that was once opened with `?zenqo-perf=1`. */
export function previewDiagnostics(): boolean {
  const { hostname, search } = location
  const isPreview =
    hostname === '127.0.0.1' || `.${hostname}`.endsWith('.localhost') || hostname.endsWith(`.${PREVIEW_DOMAIN}`)
  if (!isPreview) return false
  try {
    if (new URLSearchParams(search).get('zenqo-perf') === '1') sessionStorage.setItem(SWITCH_KEY, '1')
    return sessionStorage.getItem(SWITCH_KEY) === '1'
  } catch {
    return false
  }
}

/** Two frames, so that the time includes the paint. */
export function afterPaint(callback: () => void): Stop {
  let frame = requestAnimationFrame(() => (frame = requestAnimationFrame(callback)))
  return () => cancelAnimationFrame(frame)
}

/** Puts the latest report of its name on the performance timeline. */
export function addMeasure(name: string, start: number, report: { durationMs: number }) {
  performance.clearMeasures(`zenqo:${name}`)
  performance.measure(`zenqo:${name}`, { start, duration: report.durationMs, detail: report })
}

/** Times one interaction, while diagnostics are on. */
export function startPreviewMeasurement(name: string, startAt = performance.now()): Measurement {
  if (!previewDiagnostics() || started >= MAX_MEASUREMENTS) return INACTIVE
  started += 1
  let isOpen = true
  let cancelPaint: Stop | undefined
  return {
    ready(outcome) {
      if (!isOpen) return
      isOpen = false
      cancelPaint = afterPaint(() => {
        const report = { name, outcome, durationMs: performance.now() - startAt }
        addMeasure(name, startAt, report)
        console.debug(`[zenqo:interaction-ready] ${JSON.stringify(report)}`)
      })
    },
    cancel() {
      isOpen = false
      cancelPaint?.()
    },
  }
}
