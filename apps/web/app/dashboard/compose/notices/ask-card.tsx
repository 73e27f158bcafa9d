/*
 * Draws an ask in the form that its phase calls for: a chip once it is done or kept, a card
 * without buttons once it has failed, and otherwise the question with its answers. While the ask
 * is being worked on, a status text takes the place of the answers. The card holds no state of its
 * own: clicks go to the callbacks, and the next phase comes in through the props.
 */
import type { AskFace, AskProof } from '@zenqo/contracts/chat/ask.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { LATE_CLICK_MS, settle } from '@zenqo/ui/buttons/settle.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ReactNode } from 'react'
import type { AskPhase } from './ask-view.ts'

const COPY = {
  keep: 'Keep for later',
  keptWord: 'Saved',
  keptLine: 'Ask Qiro when you want it',
  failed: 'It did not go through.',
  tryAgain: 'Ask Qiro to try again.',
  phoneOnly: 'Approve this on your iPhone.',
}
const MAX_DONE_WORD_LENGTH = 6
const SURFACE = 'bg-surface-3 font-sans text-ink-1 shadow-popover'
const CARD = `${SURFACE} flex w-89 max-w-full flex-col gap-1 rounded-xl p-4 pt-3`
const HERO = 'type-title-3 line-clamp-2'
const QUIET = 'type-secondary line-clamp-2 text-ink-3'

/**
 * JSX can't name a component by a key with a dot, so the glyphs get names of their own.
 */
const CloseGlyph = SEMANTIC_ICONS['action.close']
const SuccessGlyph = SEMANTIC_ICONS['status.success']

/**
 * On an editable face "Edit" replaces the face's own left label. Without `session` among the
 * accepted proofs the verb is null, and the card points to the iPhone instead. A face with
 * `canEditEvent`, "Not now" and "Send" that accepts `session` gives "Edit" and "Send".
 */
export function askCardControls(face: AskFace, accepts: readonly AskProof[]) {
  const editable = Boolean(face.canEditMessage || face.canEditEvent)
  return { editable, left: editable ? 'Edit' : face.left, verb: accepts.includes('session') ? face.verb : null }
}

export interface AskCardProps {
  askId: string
  face: AskFace
  phase: AskPhase
  accepts: readonly AskProof[]
  /**
   * Disables the buttons but leaves them in place, unlike the phase `working`, which removes them.
   */
  busy?: boolean
  /** Why it can't be approved as it is. */
  issue?: string | null
  /**
   * The left button calls this on an editable face, and `onLeft` on others.
   */
  onEdit?: () => void
  onLeft?: () => void
  onVerb?: () => void
  /**
   * Offered as the close button of an editable face, whose left button is taken by "Edit".
   */
  onKeep?: () => void
}

/** Ignores clicks for a moment: the card pushes the "Undo" of a notice aside, and has "Send" in its place. */
const settleCard = (card: Element | null) => settle(card, LATE_CLICK_MS)

/** A question of the assistant, and what became of it. */
export function AskCard({
  askId,
  face,
  phase,
  accepts,
  busy = false,
  issue = null,
  onEdit,
  onLeft,
  onVerb,
  onKeep,
}: AskCardProps) {
  if (phase === 'done') {
    // "Sent" has 4 characters and is shown. "Scheduled" has 9, so the chip says `bigLine` instead,
    // as it does for an empty word.
    const isShort = face.doneWord !== '' && face.doneWord.length <= MAX_DONE_WORD_LENGTH
    return <Chip word={isShort ? face.doneWord : face.bigLine} />
  }
  // An empty string from the face is kept, since `??` replaces only null and undefined. An empty
  // `keptLine` thus gives a chip with the word alone.
  if (phase === 'kept') return <Chip word={face.keptWord ?? COPY.keptWord} line={face.keptLine ?? COPY.keptLine} />
  // There is no button to try again; the text sends the user to the assistant.
  if (phase === 'failed') {
    return (
      <div role="status" className={CARD}>
        <KindRow label={face.kindLabel} />
        <p className={HERO}>{COPY.failed}</p>
        <p className={QUIET}>{joined(face.bigLine, COPY.tryAgain)}</p>
      </div>
    )
  }

  const { editable, left, verb } = askCardControls(face, accepts)
  const isWorking = phase === 'working'
  // `settleCard` is defined outside the component, because React would call an inline ref again
  // after each render.
  return (
    <section ref={settleCard} aria-label={face.kindLabel} aria-busy={isWorking} data-ask-id={askId} className={CARD}>
      <KindRow label={face.kindLabel}>
        {!isWorking && editable && onKeep && (
          <IconButton
            size="sm"
            aria-label={COPY.keep}
            title={COPY.keep}
            disabled={busy}
            onClick={onKeep}
            className="-mr-2 rounded-pill"
          >
            <CloseGlyph />
          </IconButton>
        )}
      </KindRow>
      <HeroLine face={face} />
      {isWorking ? (
        <p role="status" className={QUIET}>
          {face.workingWord}
        </p>
      ) : (
        <>
          <p className={QUIET}>{editable ? face.title : joined(face.title, face.subline)}</p>
          {issue && (
            <p role="alert" className="type-secondary text-danger">
              {issue}
            </p>
          )}
          <div className="mt-3 flex items-center gap-2 *:flex-1">
            <Button variant="neutral" className="bg-tab-pill" disabled={busy} onClick={editable ? onEdit : onLeft}>
              {left}
            </Button>
            {verb ? (
              <Button disabled={busy} onClick={onVerb}>
                {verb}
              </Button>
            ) : (
              <p className="type-caption text-ink-3">{COPY.phoneOnly}</p>
            )}
          </div>
        </>
      )}
    </section>
  )
}

/**
 * Leaves out empty parts, so "Lunch" and "" give "Lunch" without a dangling dot.
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')

const Chip = ({ word, line }: { word: string; line?: string }) => (
  <div role="status" className={cn(SURFACE, 'flex h-10 max-w-full items-center gap-2 rounded-pill pr-4 pl-3 text-sm')}>
    <SuccessGlyph size={16} className="shrink-0 text-success" />
    <b className="truncate font-semibold">{word}</b>
    {line && <span className="truncate text-ink-3">{line}</span>}
  </div>
)

/**
 * The fixed height keeps the card from jumping when the close button goes away.
 */
const KindRow = ({ label, children }: { label: string; children?: ReactNode }) => (
  <div className="flex h-7 items-center justify-between gap-2">
    <span className="type-caption truncate text-ink-3">{label}</span>
    {children}
  </div>
)

/**
 * `min-w-0` lets the link shrink below the width of its text. Without it a long name would push
 * the row wider instead of being cut.
 */
const ChainLink = ({ initials, name }: { initials: string; name: string }) => (
  <span className="flex min-w-0 items-center gap-2">
    <span className="flex size-6 shrink-0 items-center justify-center rounded-sm bg-tab-pill text-2xs font-semibold">
      {initials}
    </span>
    <span className="truncate">{name}</span>
  </span>
)

/**
 * A form counts only together with its data: `route` without a route falls through to `bigLine`.
 */
function HeroLine({ face: { form, route, chain, bigLine } }: { face: AskFace }) {
  if (form === 'route' && route) {
    return (
      <p className="type-title-3 flex items-center gap-3">
        <span className="truncate text-ink-3">{route.from}</span>
        <span className="h-px min-w-6 flex-1 bg-ink-5" />
        <span className="truncate">{route.to}</span>
      </p>
    )
  }
  if (form === 'chain' && chain) {
    return (
      <p className="type-title-3 flex items-center gap-3">
        <ChainLink initials={chain.first.initials} name={chain.first.name} />
        <span className="min-w-6 flex-1 border-t border-dashed border-ink-5" />
        <ChainLink initials={chain.second.initials} name={chain.second.name} />
      </p>
    )
  }
  // Digits of equal width keep an amount steady.
  return <p className={cn(HERO, form === 'money' && 'tabular-nums')}>{bigLine}</p>
}
