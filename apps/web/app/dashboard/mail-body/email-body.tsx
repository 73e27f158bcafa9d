import { cn } from '@zenqo/ui/styles/class-names.ts'
import { type ReactNode, useCallback, useEffect, useEffectEvent, useState } from 'react'
import { MailFrame } from './frame/mail-frame.tsx'
import { usePaintedMail } from './frame/use-painted-mail.ts'
import { MIN_INLINE_HEIGHT } from './frame/watch-frame.ts'
import type { ResolveCid } from './inline-images.ts'
import type { LookChoice, MailLook, RawMail } from './mail-look.ts'
import { QuoteToggle } from './quote-toggle.tsx'
import { rememberMailLook } from './ready-mails.ts'
import { useScheme } from './use-scheme.ts'

export interface EmailBodyProps {
  html: string | null
  text: string | null
  contentSplit?: unknown
  className?: string | undefined
  /** May change while the mail is shown, as inline images arrive. */
  resolveCid?: ResolveCid | undefined
  /** Called once for each body, when it is first shown. */
  onReady?: ((kind: 'content' | 'empty') => void) | undefined
  /** Shown under the mail once that is visible. */
  afterBody?: ReactNode
  /** With the subject, names the frame for screen readers. */
  sender?: string | null | undefined
  subject?: string | null | undefined
  onMailto?: ((url: URL) => void) | undefined
  lookOverride?: LookChoice | undefined
  onLook?: ((look: MailLook) => void) | undefined
}

/** The showing of one body. It ends when the HTML or the text changes. */
interface Opening {
  id: number
  raw: RawMail
  isRevealed: boolean
  showQuoted: boolean
  /** Its dark rendering was unreadable. */
  forceLight: boolean
}

const open = (id: number, raw: RawMail): Opening => ({
  id,
  raw,
  isRevealed: false,
  showQuoted: false,
  forceLight: false,
})

function nextOpening(opening: Opening, raw: RawMail): Opening {
  if (opening.raw.html !== raw.html || opening.raw.text !== raw.text) return open(opening.id + 1, raw)
  // A split that arrives late must not fold a mail that the user is already reading.
  return opening.isRevealed || opening.raw.contentSplit === raw.contentSplit ? opening : { ...opening, raw }
}

function useOpening(raw: RawMail) {
  const [stored, setOpening] = useState(() => open(0, raw))
  const opening = nextOpening(stored, raw)
  if (opening !== stored) setOpening(opening)
  const update = (change: Partial<Opening>) =>
    setOpening(last => (last.id === opening.id ? { ...last, ...change } : last))
  return [opening, update] as const
}

/** Shows any mail body safely. It brings the sanitiser and the CSS parser along, so load it on first use. */
export function EmailBody(props: EmailBodyProps) {
  const { html, text, contentSplit, sender, subject, lookOverride = 'auto', onLook } = props
  const [{ id, raw, isRevealed, showQuoted, forceLight }, update] = useOpening({ html, text, contentSplit })
  const scheme = useScheme()
  const isAutomatic = lookOverride === 'auto'
  const choice = isAutomatic && forceLight ? 'light' : lookOverride
  const painted = usePaintedMail({ openId: id, raw, scheme, choice, showQuoted })

  const [width, setWidth] = useState(0)
  const readWidth = useCallback((holder: HTMLElement | null) => {
    if (holder) setWidth(holder.clientWidth)
  }, [])

  const shownLook = isRevealed ? painted?.mail.mode : undefined
  const reportLook = useEffectEvent((look: MailLook) => onLook?.(look))
  useEffect(() => {
    if (shownLook) reportLook(shownLook)
  }, [shownLook])

  function fallBackToLight() {
    rememberMailLook(raw, 'dark', 'light')
    update({ forceLight: true })
  }

  return (
    <div ref={readWidth} className={cn('flex w-full min-w-0 flex-col', props.className)}>
      {painted ? (
        <MailFrame
          mail={painted.mail}
          current={painted.request.openId === id}
          openId={id}
          memory={painted.memory}
          width={width}
          title={`Message from ${sender || 'sender'}: ${subject || 'message'}`}
          resolveCid={props.resolveCid}
          onReady={props.onReady}
          onRevealed={() => isRevealed || update({ isRevealed: true })}
          onDarkFailure={isAutomatic ? fallBackToLight : undefined}
          onMailto={props.onMailto}
        />
      ) : (
        <div data-mail-slot="" aria-hidden style={{ height: MIN_INLINE_HEIGHT }} />
      )}
      {isRevealed && props.afterBody}
      {isRevealed && painted?.mail.hasQuoted && (
        <QuoteToggle className="mt-3" expanded={showQuoted} onToggle={() => update({ showQuoted: !showQuoted })} />
      )}
    </div>
  )
}
