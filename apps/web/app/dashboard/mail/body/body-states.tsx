import { Button } from '@zenqo/ui/buttons/button.tsx'
import { PlaceholderBar } from '@zenqo/ui/loading/placeholder-shapes.tsx'
import { PLACEHOLDER_WIDTHS } from '@zenqo/ui/loading/placeholder-widths.ts'

const COPY = { failed: 'Couldn’t load this message.', retry: 'Try again' }

/** What is known of a body before it is there. */
export const FirstLine = ({ text }: { text: string }) =>
  text ? <p className="type-body truncate text-ink-2">{text}</p> : null

export const OpeningPlaceholder = ({ chip }: { chip: boolean }) => (
  <div className="flex flex-col gap-3.5 pt-3">
    {PLACEHOLDER_WIDTHS.threadBody.map(width => (
      <PlaceholderBar key={width} width={width} tone="secondary" />
    ))}
    {chip && <div className="mt-1 h-12 w-[236px] max-w-full rounded-lg bg-hairline" />}
  </div>
)

export interface BodyErrorProps {
  message: string
  offline?: boolean
  firstLine?: string
  onRetry?: (() => void) | undefined
}

/** Offline there is no button: the body is fetched again when the network returns. */
export function BodyError({ message, offline = false, firstLine = '', onRetry }: BodyErrorProps) {
  if (offline) {
    return (
      <div role="status" className="space-y-1.5">
        <FirstLine text={firstLine} />
        <p className="type-secondary text-ink-3">{message}</p>
      </div>
    )
  }
  return (
    <div role="alert" aria-label={message} className="flex items-center gap-3">
      <p className="type-secondary text-ink-3">{COPY.failed}</p>
      {onRetry && (
        <Button variant="secondary" size="sm" onClick={onRetry}>
          {COPY.retry}
        </Button>
      )}
    </div>
  )
}
