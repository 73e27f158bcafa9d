import { Button } from '@zenqo/ui/buttons/button.tsx'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import type { FallbackProps } from './app-error-fields.ts'

const RETRY = 'Try again'

export function DefaultFallback({ userMessage, correlationId, errorCode, reset }: FallbackProps) {
  usePrimaryViewReady(true, 'error')
  return (
    <div
      role="alert"
      className="flex size-full flex-col items-center justify-center gap-3 p-(--inset-page) text-center"
    >
      <p className="type-title-2 max-w-[32ch] text-ink-1">{userMessage}</p>
      {errorCode && <p className="type-eyebrow text-ink-4">{errorCode}</p>}
      {correlationId && <p className="type-meta text-ink-4 select-text">ref: {correlationId}</p>}
      <Button variant="secondary" className="mt-3" onClick={reset}>
        {RETRY}
      </Button>
    </div>
  )
}
