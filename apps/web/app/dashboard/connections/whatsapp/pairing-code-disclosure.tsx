/*
 * Shows a toggle that, once opened, asks for a pairing code and displays it with a copy button.
 * Opening it only sets state; the effect then makes the request as soon as `ready` holds, and the
 * answer lands in `code`. An empty answer goes to `onUnavailable`, which leaves it to the parent
 * to withdraw the offer.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useEffect, useState } from 'react'
import { succeeded } from '../store/succeeded.ts'
import type { RequestPairingCode } from './host.ts'

const DisclosureGlyph = SEMANTIC_ICONS['navigation.disclosure']
const COPY = { toggle: 'Can’t scan? Link with phone number instead', copy: 'Copy', copied: 'Copied' }

/**
 * Splits after the fourth character, so 'ABCD1234' reads 'ABCD-1234'. The hyphen is for display
 * alone: the copy button writes the code as it was received.
 */
const displayCode = (code: string) => `${code.slice(0, 4)}-${code.slice(4)}`

export interface PairingCodeDisclosureProps {
  requestCode: RequestPairingCode
  phone: string
  /** The host gives a code only while it shows a QR code. */
  ready: boolean
  onUnavailable(): void
}

/** Offers a code to type in place of the scan. A new `key` closes it and forgets the code. */
export function PairingCodeDisclosure({ requestCode, phone, ready, onUnavailable }: PairingCodeDisclosureProps) {
  const [isOpen, setOpen] = useState(false)
  const [code, setCode] = useState<string | null>(null)
  const [isCopied, setCopied] = useState(false)

  useEffect(() => {
    // A code once received is kept. Closing and reopening the disclosure, or `ready` turning
    // false, neither clears it nor asks again.
    if (!isOpen || !ready || code) return
    // Each run has its own flag, so an answer that arrives after closing, a change of phone or
    // unmounting is dropped and can't call `onUnavailable` either.
    let isWanted = true
    void requestCode(phone).then(received => {
      if (!isWanted) return
      if (received) setCode(received)
      else onUnavailable()
    })
    return () => void (isWanted = false)
  }, [isOpen, ready, code, phone, requestCode, onUnavailable])

  const copy = async (code: string) => (await succeeded(navigator.clipboard.writeText(code))) && setCopied(true)

  return (
    <div className="mt-4 -mb-2 flex flex-col items-center">
      <Button variant="unselected" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <DisclosureGlyph className={cn('size-3.5 transition-transform', isOpen && 'rotate-90')} />
        {COPY.toggle}
      </Button>
      {isOpen && (
        <>
          <p className="type-secondary mt-1 text-ink-3">
            On your phone, tap <b className="font-semibold text-ink-1">Link with phone number instead</b> and enter this
            code.
          </p>
          <div className="mt-3 mb-2 flex items-center gap-3">
            <output className="tracking-[0.14em] text-ink-1 [font:600_22px/28px_ui-monospace,monospace]">
              {code ? displayCode(code) : '\u00A0'}
            </output>
            {code && (
              <Button variant="secondary" size="sm" onClick={() => void copy(code)}>
                {isCopied ? COPY.copied : COPY.copy}
              </Button>
            )}
          </div>
        </>
      )}
    </div>
  )
}
