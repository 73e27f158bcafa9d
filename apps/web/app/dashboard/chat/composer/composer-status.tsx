import { Button } from '@zenqo/ui/buttons/button.tsx'
import { DELETE_COPY, TRY_AGAIN_COPY, TURN_FAILED_COPY } from '../transcript/turn-error-row.tsx'

const MICROPHONE_OFF_COPY = 'Turn on the microphone for zenqo in Settings.'
const OPEN_SETTINGS_COPY = 'Open Settings'

interface ComposerStatusProps {
  isDenied: boolean
  hasFailed: boolean
  onRetry: (() => void) | undefined
  onDelete: (() => void) | undefined
  text: string | undefined
  onOpenSettings: (() => void) | undefined
}

/** Always in the document, since screen readers announce only changes of a live region. */
export const ComposerStatus = ({
  isDenied,
  hasFailed,
  onRetry,
  onDelete,
  text,
  onOpenSettings,
}: ComposerStatusProps) => (
  <p role="status" className="type-caption px-4 text-ink-3 not-empty:pb-2">
    {isDenied && (
      <>
        {MICROPHONE_OFF_COPY}{' '}
        <Button variant="link" className="text-xs font-medium" onClick={onOpenSettings}>
          {OPEN_SETTINGS_COPY}
        </Button>
      </>
    )}
    {!isDenied && (hasFailed ? TURN_FAILED_COPY : text)}
    {!isDenied && onRetry && (
      <>
        {' '}
        <Button variant="link" className="text-xs font-medium" onClick={onRetry}>
          {TRY_AGAIN_COPY}
        </Button>{' '}
        <Button variant="link" className="ml-1 text-xs font-medium" onClick={onDelete}>
          {DELETE_COPY}
        </Button>
      </>
    )}
  </p>
)
