import { KeyCap } from '../../pieces/key-cap.tsx'

const HINT = 'then letter…'

/** Says that one more key is awaited. */
export const ChordIndicator = ({ leader }: { leader: string }) => (
  <div
    role="status"
    className="zenqo-motion-fade type-secondary pointer-events-none fixed bottom-6 left-1/2 z-(--layer-toast) flex -translate-x-1/2 animate-overlay-enter items-center gap-2 rounded-lg border border-hairline bg-surface-3 px-3 py-2 text-ink-2 shadow-popover"
  >
    <KeyCap>{leader.toUpperCase()}</KeyCap>
    {HINT}
  </div>
)
