import { validateCardHandle } from '@zenqo/contracts/card-handle.ts'
import { cardAvailabilitySchema } from '@zenqo/contracts/owner-card.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { useState, type FormEvent } from 'react'
import { withQuery } from '../../navigation/addresses.ts'
import { ErrorLine, StatusLine } from '../parts/notices.tsx'
import { useDebouncedRequest } from '../store/use-debounced-request.ts'
import { useSettingsScope } from '../store/use-view-store.ts'
import { CardBack, CardHeading } from './card-parts.tsx'
import { CARD_PATH, CARD_READ_TIMEOUT_MS } from './owner-card.ts'
import { cleanHandle, judgeUsername, type HandleCheck } from './username.ts'

const USERNAME_LEDE =
  'Your username is your global identity on zenqo. It’s on your QR code, your Wallet pass and the links you share.'
const COPY = { username: 'Username', change: 'Change username' }

/** Asks the server only about a handle that passes the local rules. */
function useHandleAvailability(handle: string): HandleCheck {
  const scope = useSettingsScope()
  const local = validateCardHandle(handle)
  const passes = local.status === 'available'
  const checked = useDebouncedRequest(passes ? handle : null, (handle, signal) =>
    callServer(withQuery(`${CARD_PATH}/handle`, { handle }), {
      scope,
      signal,
      timeoutMs: CARD_READ_TIMEOUT_MS,
      schema: cardAvailabilitySchema,
    }).catch(() => 'failed' as const),
  )
  return passes ? checked : { ...local, availableAt: null }
}

export interface UsernameViewProps {
  current: string
  locked: boolean
  /** Why the last save failed. */
  error: string | null
  onBack(): void
  onEdit(): void
  onChange(handle: string): Promise<void>
}

export function UsernameView({ current, locked, error, onBack, onEdit, onChange }: UsernameViewProps) {
  const [draft, setDraft] = useState('')
  const [busy, setBusy] = useState(false)
  const handle = cleanHandle(draft)
  const { foot, problem, canSave } = judgeUsername(draft, current, useHandleAvailability(handle))
  const alert = problem ?? error

  async function submit(event: FormEvent) {
    event.preventDefault()
    setBusy(true)
    await onChange(handle)
    setBusy(false)
  }

  return (
    <form className="flex flex-col gap-4" onSubmit={submit}>
      <CardBack onBack={onBack} />
      <CardHeading title={COPY.username} lede={USERNAME_LEDE} />
      <div className="relative">
        <span aria-hidden="true" className="type-body absolute inset-y-0 left-3 flex items-center text-ink-3">
          @
        </span>
        <Input
          autoFocus
          aria-label={COPY.username}
          placeholder={current}
          autoCapitalize="none"
          autoCorrect="off"
          spellCheck={false}
          className="pl-7.5"
          value={draft}
          onChange={event => {
            setDraft(event.target.value)
            onEdit()
          }}
        />
      </div>
      <div className="-mt-2 wrap-anywhere">
        {alert ? <ErrorLine>{alert}</ErrorLine> : <StatusLine>{foot ?? '\u00a0'}</StatusLine>}
      </div>
      <Button type="submit" className="self-end" aria-busy={busy} disabled={!canSave || busy || locked}>
        {COPY.change}
      </Button>
    </form>
  )
}
