import { systemTime } from '@zenqo/contracts/time.ts'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { patchInlineImages, type ResolveCid } from '../inline-images.ts'
import type { HeightMemory } from '../looks/look-memory.ts'
import { failsDarkContrast } from '../painting/dark-contrast.ts'
import { keepHighlightsLegible } from '../painting/highlights.ts'
import { type PaintedMail, writeDocument } from '../painting/paint-mail.ts'
import { type Hotspot, listenersRunIn, mailtoHotspots } from './frame-input.ts'
import { type FrameLayout, type MeasureCause, watchFrame } from './watch-frame.ts'

const REVEAL_LIMIT_MS = 1500

export interface MailFrameOptions {
  mail: PaintedMail
  /** False while the frame still holds the mail of an earlier opening. */
  current: boolean
  openId: number
  memory: HeightMemory
  resolveCid: ResolveCid | undefined
  onReady: ((kind: 'content' | 'empty') => void) | undefined
  onRevealed: () => void
  /** Without it, a dark rendering is shown whatever its contrast. */
  onDarkFailure: (() => void) | undefined
  onMailto: ((url: URL) => void) | undefined
}

/** What is known about the document in the frame. */
interface Written {
  text: string
  doc: Document
  listenersRun: boolean
  contrast: 'untested' | 'passed' | 'failed'
}

/** Writes a painted mail into a frame and keeps its height measured. */
export function useMailFrame(options: MailFrameOptions) {
  const { mail, current, openId, memory, resolveCid, onReady, onRevealed, onDarkFailure, onMailto } = options
  const frameRef = useRef<HTMLIFrameElement>(null)
  const written = useRef<Written | null>(null)
  const watch = useRef<ReturnType<typeof watchFrame> | null>(null)
  const reportedId = useRef(-1)
  /** Changes when the frame element must be replaced. */
  const [frameKey, setFrameKey] = useState(0)
  const [measurement, setMeasurement] = useState<{ openId: number; height: number } | null>(null)
  const [hotspots, setHotspots] = useState<readonly Hotspot[]>([])
  const height = measurement?.openId === openId ? measurement.height : null

  const handleLayout = useEffectEvent((state: Written, layout: FrameLayout, cause: MeasureCause) => {
    if (!state.listenersRun && onMailto) setHotspots(mailtoHotspots(state.doc))
    if (onDarkFailure && mail.mode === 'adaptive' && mail.scheme === 'dark') {
      if (state.contrast === 'untested' && layout.height > 0) {
        state.contrast = failsDarkContrast(state.doc) ? 'failed' : 'passed'
      }
      if (state.contrast === 'failed') return onDarkFailure()
    }
    if (layout.height <= 0 && cause !== 'overdue') return

    if (layout.height > 0 && layout.isSettled) memory.set(layout.width, layout.height)
    // While images load, the frame doesn't shrink below the height that it had with them.
    const next = Math.max(layout.height, layout.isSettled ? 0 : (memory.get(layout.width) ?? 0))
    const apply = () => {
      setMeasurement(last => (last?.openId === openId && last.height === next ? last : { openId, height: next }))
      onRevealed()
    }
    if (cause === 'resize') flushSync(apply)
    else apply()

    if (reportedId.current === openId) return
    reportedId.current = openId
    onReady?.(mail.empty ? 'empty' : 'content')
  })

  const handleMailto = useEffectEvent((url: URL) => {
    onMailto?.(url)
    return onMailto !== undefined
  })
  const patchImages = useEffectEvent((doc: Document) => resolveCid && patchInlineImages(doc, resolveCid))

  // Also runs when a hidden view is shown again: the document is then still there, and only the watch restarts.
  useLayoutEffect(() => {
    const frame = frameRef.current
    const doc = frame?.contentDocument
    if (!frame || !doc || !current) return undefined
    if (written.current?.text !== mail.document || written.current.doc !== doc) {
      writeDocument(doc, mail)
      if (mail.mode === 'text') keepHighlightsLegible(doc)
      written.current = { text: mail.document, doc, listenersRun: listenersRunIn(doc), contrast: 'untested' }
    }
    const state = written.current
    patchImages(doc)
    const started = watchFrame(frame, doc, {
      look: mail.mode,
      time: systemTime,
      onLayout: (layout, cause) => handleLayout(state, layout, cause),
      onMailto: url => handleMailto(url),
    })
    watch.current = started
    started.measure('content')
    return () => {
      started.stop()
      watch.current = null
    }
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- a new opening or frame element needs its own measurement
  }, [mail, current, openId, frameKey])

  useEffect(() => {
    if (written.current && current && resolveCid) patchInlineImages(written.current.doc, resolveCid)
  }, [current, resolveCid])

  const hiddenId = height === null ? openId : null
  useEffect(() => {
    if (hiddenId === null) return undefined
    return systemTime.after(REVEAL_LIMIT_MS, () => watch.current?.measure('overdue')).cancel
  }, [hiddenId])

  /** Moving a frame in the page empties it, and one that navigated away is out of reach: both get a new frame. */
  function handleLoad() {
    const isIntact = frameRef.current?.contentDocument?.querySelector('meta[http-equiv]')
    if (!written.current || isIntact) return
    written.current = null
    setFrameKey(key => key + 1)
  }

  return { frameRef, frameKey, handleLoad, height, hotspots }
}
