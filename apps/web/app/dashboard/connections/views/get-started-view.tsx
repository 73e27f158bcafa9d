/*
 * Renders the first-run page: fixed groups of connections to start with, and a footer to continue
 * or skip. The caller owns the state; `rowState` is asked for each row on every render, and its
 * answer picks the label, the glyph and whether a click counts. An idle row hands its kind to
 * `onSelect`, while a lock disables the rows whatever their state.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { RowBody } from '../../pieces/settings-rows.tsx'
import { ConnectionTile } from '../connection-tile.tsx'
import { offerTrail, type FirstRunState } from '../controller/offers.ts'
import { FIRST_RUN_COPY as COPY, type Lock } from '../first-run.ts'
import { DoneTick, SpinIcon } from '../icons.tsx'
import { CONNECTION_NAMES, type ConnectionKind } from '../kinds.ts'
import { CardSection } from './connections-settings-view.tsx'
import { LockIcon, OFFER_GLYPHS, RefreshError, TRAIL } from './notices.tsx'
import { ROW_BUTTON } from './row-button.ts'

/**
 * Groups and kinds appear in this order. `as const` keeps the kinds as literals, so a misspelt one
 * does not compile where a row expects a `ConnectionKind`.
 */
const GROUPS = [
  [COPY.recommended, ['gmail', 'outlook', 'linkedin', 'imessage']],
  [COPY.otherSection, ['granola', 'mcp', 'notion', 'slack', 'whatsapp']],
] as const

/**
 * The spread comes first so that the two entries after it win, on this page alone.
 */
const GET_STARTED_NAMES = { ...CONNECTION_NAMES, gmail: 'Google', outlook: 'Microsoft' }
/**
 * A kind without an entry, such as `notion`, has no second line unless a lock supplies one.
 */
const GET_STARTED_DETAILS: Partial<Record<ConnectionKind, string>> = {
  gmail: COPY.google.detail,
  outlook: COPY.microsoft.detail,
  linkedin: COPY.linkedin.detail,
  imessage: COPY.imessage.detail,
}

export interface GetStartedViewProps {
  rowState(kind: ConnectionKind): FirstRunState
  lock: Lock
  onMac: boolean
  failed: boolean
  /**
   * Independent of `showSkip`: the footer is rendered with both buttons, either one or neither.
   */
  showContinue: boolean
  showSkip: boolean
  skipping: boolean
  onRetry(): void
  onSelect(kind: ConnectionKind): void
  onSkip(): void
  onContinue(): void
}

/** The settings shell hides its own heading when it finds `data-get-started`. */
export const GetStartedView = (props: GetStartedViewProps) => (
  <div data-get-started className="flex flex-col gap-7">
    <h2 className="type-statement px-1 text-ink-1">{COPY.title}</h2>
    {props.failed && <RefreshError onRetry={props.onRetry} />}
    {GROUPS.map(([title, kinds]) => (
      <CardSection key={title} title={title}>
        {kinds.map((kind, index) => (
          <StartRow key={kind} {...props} kind={kind} index={index} />
        ))}
      </CardSection>
    ))}
    <footer className="sticky bottom-0 -my-4 flex justify-end bg-canvas py-4 before:absolute before:inset-x-0 before:bottom-full before:h-3 before:bg-linear-to-t before:from-canvas">
      {props.showContinue && <Button onClick={props.onContinue}>{COPY.continue}</Button>}
      {props.showSkip && (
        <Button variant="secondary" aria-busy={props.skipping} onClick={props.onSkip}>
          {COPY.skip}
        </Button>
      )}
    </footer>
  </div>
)

function StartRow({
  kind,
  index,
  rowState,
  lock,
  onMac,
  onSelect,
}: GetStartedViewProps & { kind: ConnectionKind; index: number }) {
  const state = rowState(kind)
  const name = GET_STARTED_NAMES[kind]
  // The lock's line displaces the row's own detail, so while locked the rows all give the same
  // reason.
  const detail = lock.locked ? lock.line : GET_STARTED_DETAILS[kind]
  // The state is the key into this object, so a state added to `FirstRunState` needs a case here,
  // or there is nothing to destructure.
  const { label, glyph } = {
    idle: { label: `Connect ${name}`, glyph: OFFER_GLYPHS[offerTrail(kind, onMac)] },
    syncing: { label: `${name}, syncing`, glyph: <SpinIcon /> },
    done: { label: `${name}, connected`, glyph: <DoneTick className="text-brand" /> },
  }[state]
  // A syncing or finished row is `aria-disabled` rather than `disabled`, so it can still hold
  // keyboard focus after the click that started it. The button then still receives clicks, which
  // is why the handler checks the state itself. A lock uses the real `disabled`.
  return (
    <button
      type="button"
      aria-label={label}
      aria-disabled={state !== 'idle'}
      disabled={lock.locked}
      onClick={() => state === 'idle' && onSelect(kind)}
      // Clear of the footer, which lies over the rows.
      className={`${ROW_BUTTON} scroll-mb-20`}
    >
      <ConnectionTile kind={kind} size="start" />
      <RowBody index={index}>
        <span className="min-w-0 flex-1 py-2.5">
          <span className="type-row-dense block">{name}</span>
          {detail && (
            <span data-row-detail className="type-caption mt-0.5 block text-ink-3">
              {detail}
            </span>
          )}
        </span>
        <span className={TRAIL}>{lock.locked ? <LockIcon /> : glyph}</span>
      </RowBody>
    </button>
  )
}
