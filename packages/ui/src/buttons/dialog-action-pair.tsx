import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { LumaSpin } from '../loading/luma-spin.tsx'
import { cn } from '../styles/class-names.ts'
import { IconButton } from './icon-button.tsx'
import { onSingleClick } from './single-click.ts'

const CancelGlyph = SEMANTIC_ICONS['action.close']
const ConfirmGlyph = SEMANTIC_ICONS['status.selection']

interface DialogActionPairProps {
  onCancel: () => void
  onConfirm: () => void
  /** Default: "Cancel". */
  cancelLabel?: string | undefined
  /** Default: "Save". */
  confirmLabel?: string | undefined
  /** Whether there is nothing to confirm yet. Default: false. */
  disabled?: boolean | undefined
  /** Whether the confirmation is under way. Default: false. */
  pending?: boolean | undefined
  className?: string | undefined
}

/** Ends an edit in place, one way or the other. */
export const DialogActionPair = ({
  onCancel,
  onConfirm,
  cancelLabel = 'Cancel',
  confirmLabel = 'Save',
  disabled = false,
  pending = false,
  className,
}: DialogActionPairProps) => (
  <div className={cn('flex items-center gap-1', className)}>
    <IconButton intent="cancel" aria-label={cancelLabel} disabled={pending} onClick={onSingleClick(onCancel)}>
      <CancelGlyph />
    </IconButton>
    <IconButton
      intent="confirm"
      aria-label={confirmLabel}
      disabled={disabled || pending}
      onClick={onSingleClick(onConfirm)}
    >
      {pending ? <LumaSpin size={14} /> : <ConfirmGlyph />}
    </IconButton>
  </div>
)
