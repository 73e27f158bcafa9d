import type { MailLook, RawMail } from '../mail-look.ts'
import { type CleanMail, cleanMail } from '../painting/clean-mail.ts'
import { type PaintedMail, paintMail, writeDocument } from '../painting/paint-mail.ts'
import { designSteps, LOOK_FRAME_WIDTH, type Steps } from './design-test.ts'
import { plainWithoutLayout } from './plain-test.ts'

/** A mail with the intermediate results that deciding and painting share. */
export interface MailSource {
  readonly raw: RawMail
  clean(): CleanMail
  /** The copy that was painted for measuring, until it is used. */
  probe: PaintedMail | null
}

export interface LookDecision {
  look: MailLook
  /** The test failed and "light" is only the safe choice, which must not be remembered. */
  fellBack: boolean
}

export function mailSource(raw: RawMail): MailSource {
  let clean: CleanMail | undefined
  return { raw, clean: () => (clean ??= cleanMail(raw)), probe: null }
}

function createMeasuringFrame(host: Document): HTMLIFrameElement {
  // oxlint-disable-next-line react/iframe-missing-sandbox -- set on the next line
  const frame = host.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.setAttribute('scrolling', 'no')
  frame.setAttribute('aria-hidden', 'true')
  frame.tabIndex = -1
  frame.style.cssText = `
    position: fixed; top: 0; left: -10000px; width: ${LOOK_FRAME_WIDTH}px; height: 800px;
    border: 0; visibility: hidden; pointer-events: none`
  return frame
}

function* lookSteps(source: MailSource, host: Document, isOverBudget: () => boolean): Steps<MailLook> {
  if (plainWithoutLayout(source.raw) || !source.clean().html) return 'text'
  yield
  const probe = paintMail(source.clean(), { look: 'light', scheme: 'light', blockImages: true })
  source.probe = probe
  if (probe.ownDark) return 'adaptive'
  yield
  const frame = createMeasuringFrame(host)
  try {
    host.documentElement.append(frame)
    const doc = frame.contentDocument
    if (!doc) throw new Error('no frame document')
    writeDocument(doc, probe)
    return (yield* designSteps(doc, isOverBudget)) ? 'light' : 'text'
  } finally {
    frame.remove()
  }
}

/** Decides a mail's look. A caller that abandons the steps must call `return()`, which removes the frame. */
export function* measureSteps(source: MailSource, host: Document, isOverBudget: () => boolean): Steps<LookDecision> {
  try {
    return { look: yield* lookSteps(source, host, isOverBudget), fellBack: false }
  } catch {
    // Any mail is readable with its own design on white.
    return { look: 'light', fellBack: true }
  }
}
