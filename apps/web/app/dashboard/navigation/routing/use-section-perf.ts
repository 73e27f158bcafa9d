/*
 * Measures how long a navigation takes, with one pending record at a time. The returned function
 * writes the record, the READY event fixes its outcome and schedules a callback after the paint,
 * and that callback clears the record and reports it. A newer navigation, or the cleanup of the
 * effect, cancels a callback that is still waiting.
 */
import type { Stop } from '@zenqo/contracts/time.ts'
import { useCallback, useEffect, useRef } from 'react'
import {
  addMeasure,
  afterPaint,
  MAX_MEASUREMENTS,
  type Outcome,
  previewDiagnostics,
} from '../../../telemetry/preview-diagnostics.ts'
import { sectionOf } from '../location.ts'
import { READY } from '../primary-view.tsx'

const DEFAULT_GATES = { sectionNavMs: 150, tabSwitchMs: 50 }

/** For "section-nav", `from` and `to` are sections. */
type NavigationEvent = { kind: string; from?: string; to?: string }
type SectionReport = NavigationEvent & { section: string; durationMs: number; outcome: Outcome; rating: string }

interface SectionPerfOptions {
  section: string
  /** Default: the debug console, while diagnostics are on. Must be stable. */
  onReport?: (report: SectionReport) => void
  gates?: typeof DEFAULT_GATES
}

/**
 * With a gate of 150 ms, 150 is good, 151 to 300 needs improvement, and more than 300 is poor. An
 * error is poor however fast it came.
 */
function rate(outcome: Outcome, durationMs: number, gateMs: number) {
  if (outcome === 'error' || durationMs > 2 * gateMs) return 'poor'
  return durationMs > gateMs ? 'needs-improvement' : 'good'
}

const logReport = (report: SectionReport) => console.debug(`[zenqo:section-ready] ${JSON.stringify(report)}`)

/** Times a navigation from its click until the new content is painted. Returns the function that records the click. */
export function useSectionPerf({ section, onReport, gates = DEFAULT_GATES }: SectionPerfOptions) {
  const pending = useRef<{ event: NavigationEvent; clickAt: number; cancelPaint?: Stop } | null>(null)
  const recorded = useRef(0)
  // The effect depends on the two numbers, so an equal gates object made anew in each rendering
  // doesn't rerun it and drop the pending record.
  const { sectionNavMs, tabSwitchMs } = gates

  useEffect(() => {
    function handleReady(ready: Event) {
      const record = pending.current
      // A record with cancelPaint has had its READY event; later ones must not change the outcome
      // or schedule a second report.
      if (!record || record.cancelPaint) return
      const { event, clickAt } = record
      const isSectionNav = event.kind === 'section-nav'
      // The section being left can still report.
      if (isSectionNav && sectionOf(location.pathname) !== event.to) return
      const { detail } = ready as CustomEvent
      const outcome: Outcome = detail === 'error' || detail === 'empty' ? detail : 'content'
      record.cancelPaint = afterPaint(() => {
        pending.current = null
        const durationMs = performance.now() - clickAt
        const rating = rate(outcome, durationMs, isSectionNav ? sectionNavMs : tabSwitchMs)
        const report = { ...event, section, durationMs, outcome, rating }
        if (previewDiagnostics()) addMeasure('primary-content', clickAt, report)
        const sink = onReport ?? logReport
        sink(report)
      })
    }
    window.addEventListener(READY, handleReady)
    return () => {
      window.removeEventListener(READY, handleReady)
      pending.current?.cancelPaint?.()
      pending.current = null
    }
  }, [section, onReport, sectionNavMs, tabSwitchMs])

  return useCallback(
    (event: NavigationEvent) => {
      if ((!onReport && !previewDiagnostics()) || recorded.current >= MAX_MEASUREMENTS) return
      // Counted at the click, so a navigation that is replaced before its paint uses up one of the
      // measurements too.
      recorded.current += 1
      pending.current?.cancelPaint?.()
      pending.current = { event, clickAt: performance.now() }
    },
    [onReport],
  )
}
