import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useEffect, useRef, useState } from 'react'
import { CODE_LENGTH, codeHasError, isLocked, type PhoneSignInState } from '../phone-flow/phone-sign-in.ts'

const LABEL = 'Code'

/** Six boxes over one field, which takes the focus whenever a code is to be typed. */
export function CodeField({ state, onCode }: { state: PhoneSignInState; onCode: (text: string) => void }) {
  const { code, busy } = state
  const field = useRef<HTMLInputElement>(null)
  const [hasFocus, setHasFocus] = useState(false)
  useEffect(() => {
    if (!busy) field.current?.focus()
  }, [busy])

  const caret = hasFocus && !busy ? Math.min(code.length, CODE_LENGTH - 1) : null
  const isWrong = codeHasError(state)
  return (
    <div className="relative">
      <div aria-hidden="true" className={cn('grid grid-cols-6 gap-2 transition-opacity', busy && 'opacity-50')}>
        {Array.from({ length: CODE_LENGTH }, (_, index) => (
          <span
            key={index}
            data-active={index === caret || undefined}
            data-wrong={isWrong || undefined}
            className="grid h-14 place-items-center rounded-lg border border-hairline-strong bg-surface-1 type-title-2 text-ink-1 tabular-nums transition-colors data-active:border-ink-3 data-active:ring-1 data-active:ring-ink-3 data-wrong:border-danger data-wrong:ring-danger"
          >
            {code[index]}
          </span>
        ))}
      </div>
      <input
        ref={field}
        aria-label={LABEL}
        aria-invalid={isWrong || undefined}
        type="text"
        inputMode="numeric"
        autoComplete="one-time-code"
        maxLength={CODE_LENGTH + 1}
        value={code}
        readOnly={busy || isLocked(state)}
        onChange={event => onCode(event.target.value)}
        onKeyDown={event => event.key === 'Enter' && event.preventDefault()}
        onFocus={() => setHasFocus(true)}
        onBlur={() => setHasFocus(false)}
        className="absolute inset-0 size-full cursor-text opacity-0"
      />
    </div>
  )
}
