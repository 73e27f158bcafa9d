/*
 * Links WhatsApp through the desktop host, or says where that can be done when the host is of
 * another kind. The dialog picks the host once and mounts one attempt at a time. The attempt puts
 * the views that `startPairing` reports into state, from which the plate and the code disclosure
 * are drawn, and a connected view ends the flow. Retrying resets nothing by hand: it mounts a new
 * attempt under a new key.
 */
import { systemTime } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useOwnerProfile } from '../../account/use-owner-profile.ts'
import { CONSENT_DIALOG_CLASS } from '../consent-layout.tsx'
import { SpinIcon } from '../icons.tsx'
import { desktopWhatsAppHost, isPairingPhone, pairingCodeRequester, type WhatsAppBridge } from './host.ts'
import { startPairing, type PairingView } from './pairing-attempt.ts'
import { PairingCodeDisclosure } from './pairing-code-disclosure.tsx'

/**
 * The keys `outdated_mac` and `browser` are host kinds. The dialog finds its description with
 * `COPY[host.kind]`, so they must keep the host's spelling.
 */
const COPY = {
  title: 'Scan to link WhatsApp',
  qr: 'WhatsApp QR code',
  loading: 'Preparing your code…',
  connecting: 'Connecting to WhatsApp…',
  newCode: 'Get a new code',
  retry: 'Try again',
  elsewhereTitle: 'Connect WhatsApp',
  outdated_mac: 'Update the zenqo Mac app to connect WhatsApp.',
  browser: 'WhatsApp connects through the zenqo Mac app. Open zenqo on your Mac and connect WhatsApp from Settings.',
  whileOpen: 'zenqo keeps your WhatsApp up to date while the Mac app is open.',
  close: 'Close',
}
/**
 * Looked up by the `reason` of an error view, so each reason needs an entry here.
 */
const ERROR_COPY = {
  unavailable: "We couldn't load your code. Please try again.",
  failed: "WhatsApp couldn't connect. Please try again.",
  expired: 'Code expired',
}

interface WhatsAppQrDialogProps {
  onClose(): void
  /** Called just before `onClose`. */
  onConnected(): void
  /** For linking by code. */
  signInPhone?: string | null | undefined
}

export function OwnerWhatsAppQrDialog({ scope, ...props }: WhatsAppQrDialogProps & { scope: AccountScope }) {
  return <WhatsAppQrDialog {...props} signInPhone={useOwnerProfile(scope).profile?.signInPhone} />
}

export function WhatsAppQrDialog(props: WhatsAppQrDialogProps) {
  // The function is passed and not called, so React uses it for the initial state only and the
  // host stays the same object. The attempt's effect depends on `bridge`, and a new one on each
  // render would restart the pairing.
  const [host] = useState(desktopWhatsAppHost)
  // Serves as the attempt's key. Going from 0 to 1 unmounts the old attempt, which runs its
  // effect's cleanup, and the new one starts from 'loading' with the code on offer again.
  const [attempt, setAttempt] = useState(0)
  // Given as `initialFocus`, so that opening the dialog focuses the panel itself and not a button
  // inside it.
  const panel = useRef<HTMLDivElement>(null)
  return (
    <Dialog open onOpenChange={() => props.onClose()}>
      {host.kind === 'mac' ? (
        <DialogContent ref={panel} initialFocus={panel} hideCloseButton className={CONSENT_DIALOG_CLASS}>
          <PairingAttempt key={attempt} {...props} bridge={host.bridge} onRetry={() => setAttempt(attempt + 1)} />
        </DialogContent>
      ) : (
        <DialogContent className="max-w-110">
          <DialogTitle>{COPY.elsewhereTitle}</DialogTitle>
          <DialogDescription>{COPY[host.kind]}</DialogDescription>
          <p role="status" className="type-caption text-ink-3">
            {COPY.whileOpen}
          </p>
          <DialogFooter>
            <Button variant="secondary" onClick={props.onClose}>
              {COPY.close}
            </Button>
          </DialogFooter>
        </DialogContent>
      )}
    </Dialog>
  )
}

function PairingAttempt(props: WhatsAppQrDialogProps & { bridge: WhatsAppBridge; onRetry(): void }) {
  const { bridge, signInPhone } = props
  const [view, setView] = useState<PairingView>({ kind: 'loading' })
  // An effect event sees the latest props when a view arrives, so the effect below needn't depend
  // on the callbacks. If it did, a parent that passes new closures would end the pairing and start
  // another.
  const handleView = useEffectEvent((next: PairingView) => {
    setView(next)
    if (next.kind !== 'connected') return
    props.onConnected()
    props.onClose()
  })
  // Hiding the page ends the attempt. Showing it asks the host again, which reports a pairing that finished meanwhile.
  useEffect(() => startPairing(bridge, next => handleView(next), systemTime), [bridge])

  // No code is offered when this is falsy. The memo keeps the function's identity, on which the
  // disclosure's effect depends: a new function would ask again while a request is pending.
  const requestCode = useMemo(() => pairingCodeRequester(bridge), [bridge])
  // Turned off for the rest of the attempt once a request brings no code. It lives here because
  // the disclosure loses its own state when its key changes.
  const [offersCode, setOffersCode] = useState(true)
  const hideCode = useCallback(() => setOffersCode(false), [])
  // Once there is nothing left to scan, a new key closes the disclosure and forgets its code.
  const isBeforeScan = view.kind === 'loading' || view.kind === 'qr'

  return (
    <div className="flex flex-col items-center px-9 py-9 text-center">
      <div className="type-secondary flex size-60 flex-col items-center justify-center gap-3 overflow-hidden rounded-xl bg-white p-2 text-black/70 ring-1 ring-hairline-strong">
        <Plate view={view} onRetry={props.onRetry} />
      </div>
      <DialogTitle className="mt-6">{COPY.title}</DialogTitle>
      <DialogDescription className="mt-1.5">
        Open WhatsApp on your phone, go to{' '}
        <b className="font-semibold text-ink-1">Settings → Linked Devices → Link a Device</b>, and scan this code.
      </DialogDescription>
      {requestCode && offersCode && isPairingPhone(signInPhone) && (
        <PairingCodeDisclosure
          key={String(isBeforeScan)}
          requestCode={requestCode}
          phone={signInPhone}
          ready={view.kind === 'qr'}
          onUnavailable={hideCode}
        />
      )}
    </div>
  )
}

/**
 * Fills the square for each kind of view. Whatever is neither a QR code nor an error gets the
 * spinner, so a connected view still shows the connecting text until the dialog closes.
 */
function Plate({ view, onRetry }: { view: PairingView; onRetry(): void }) {
  if (view.kind === 'qr') return <img src={view.src} alt={COPY.qr} className="size-full" />
  if (view.kind === 'error') {
    return (
      <>
        <p role="alert" className="px-4">
          {ERROR_COPY[view.reason]}
        </p>
        <Button onClick={onRetry}>{view.reason === 'expired' ? COPY.newCode : COPY.retry}</Button>
      </>
    )
  }
  return (
    <>
      <SpinIcon size={24} />
      <p role="status">{view.kind === 'loading' ? COPY.loading : COPY.connecting}</p>
    </>
  )
}
