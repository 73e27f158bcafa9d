/*
 * Holds the small notices and row-end pieces of the connection views, so that a lock, an offer or
 * a failed refresh looks the same in each.
 */
import { StrokeIcon } from '@zenqo/ui/icons/stroke-icon.tsx'
import { linkClass } from '../consent-layout.tsx'
import { AddIcon, MacGlyph, PhoneIcon, WarnIcon } from '../icons.tsx'

const COPY = { checking: 'Checking connections…', failed: 'Integrations could not be refreshed.', retry: 'Try again' }
const LOCK_PATHS = [
  'M7 11h10a2 2 0 0 1 2 2v5a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2v-5a2 2 0 0 1 2-2z',
  'M8 11V8a4 4 0 0 1 8 0v3',
]

export const LockIcon = () => <StrokeIcon paths={LOCK_PATHS} size={17} />

/**
 * Elements, not components: they are created once at load and shared by the rows, so a row cannot
 * pass them props.
 */
export const OFFER_GLYPHS = { add: <AddIcon />, phone: <PhoneIcon />, mac: <MacGlyph /> }

/** The slot at a row's end, as wide as its menu button. */
export const TRAIL = 'mr-2 flex size-9 shrink-0 items-center justify-center text-ink-3'

/**
 * A `status` waits for a pause in speech, whereas the `alert` of a failed refresh interrupts.
 */
export const CheckingLine = () => (
  <p role="status" className="type-secondary p-4 text-ink-3">
    {COPY.checking}
  </p>
)

export const RefreshError = ({ onRetry }: { onRetry(): void }) => (
  <p role="alert" className="type-secondary flex items-center gap-2 px-1 text-ink-2">
    <WarnIcon size={16} cut="var(--surface-0)" className="text-(--state-attention)" />
    {COPY.failed}
    <button type="button" className={linkClass} onClick={onRetry}>
      {COPY.retry}
    </button>
  </p>
)
