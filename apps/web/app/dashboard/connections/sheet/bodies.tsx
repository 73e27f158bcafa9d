import { Button } from '@zenqo/ui/buttons/button.tsx'
import { ConsentArt } from '@zenqo/ui/icons/consent-art.tsx'
import { DialogDescription, DialogFooter, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { websiteUrl } from '../../../window/website.ts'
import { ConnectionTile } from '../connection-tile.tsx'
import { consentCopy } from '../consent-copy.ts'
import { ConsentLayout, linkClass, pillClass, StatusBody } from '../consent-layout.tsx'
import { SpinIcon } from '../icons.tsx'
import { CONNECTION_NAMES, type ConsentKind } from '../kinds.ts'
import type { ConfirmStep } from './step.ts'

const CANCEL = 'Cancel'

interface KindProps {
  id: ConsentKind
  onMac: boolean
}

export function ConsentBody({ id, onMac, busy, onGo }: KindProps & { busy: boolean; onGo(): void }) {
  const { lede, checks, cta, foot, link } = consentCopy(id, onMac)
  const footLink = link && (
    <a href={websiteUrl(link.href)} target="_blank" rel="noreferrer" className={linkClass}>
      {link.label}.
    </a>
  )
  return (
    <ConsentLayout
      title={`Connect ${CONNECTION_NAMES[id]}`}
      art={<ConsentArt tile={<ConnectionTile kind={id} size="consent" />} />}
      lede={lede}
      checks={checks}
      action={
        <button type="button" className={cn(pillClass, 'zenqo-shimmer')} disabled={busy} onClick={onGo}>
          {cta}
        </button>
      }
      foot={
        foot && (
          <>
            {foot}
            {footLink}
          </>
        )
      }
    />
  )
}

export function WaitingBody({ id, onMac }: KindProps) {
  const { waitTitle, waitBody } = consentCopy(id, onMac)
  const spinner = <SpinIcon size={26} width={1.6} className="text-ink-3" />
  return <StatusBody glyph={spinner} title={waitTitle} description={waitBody} />
}

export function ConfirmBody({ step, onClose }: { step: ConfirmStep; onClose(): void }) {
  const isTint = step.tone === 'tint'
  function confirm() {
    onClose()
    void step.onConfirm()
  }
  return (
    <div className="p-6">
      <DialogTitle className="wrap-break-word">{step.title}</DialogTitle>
      <DialogDescription className="mt-1.5">{step.message}</DialogDescription>
      <DialogFooter className="mt-6">
        <Button
          variant={isTint ? 'neutral' : 'secondary'}
          className={cn(isTint && 'bg-(--connect-pill)')}
          onClick={onClose}
        >
          {CANCEL}
        </Button>
        <Button
          variant="danger"
          className={cn(isTint && 'bg-danger-tint text-danger hover:bg-danger/20')}
          onClick={confirm}
        >
          {step.label}
        </Button>
      </DialogFooter>
    </div>
  )
}
