import { Dialog, DialogContent, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { useState, type ReactNode } from 'react'
import { IMessageSheet } from '../../../sign-in/imessage-sheet/imessage-sheet.tsx'
import { CONSENT_DIALOG_CLASS, ErrorBody } from '../consent-layout.tsx'
import type { ConsentKind } from '../kinds.ts'
import { McpBody } from '../mcp/mcp-body.tsx'
import { ConfirmBody, ConsentBody, WaitingBody } from './bodies.tsx'
import type { ConnectionSheetStep } from './step.ts'

export interface ConnectionSheetProps {
  /** Null closes the sheet. */
  step: ConnectionSheetStep | null
  onMac: boolean
  /** Something is starting: the sheet can't be dismissed. */
  busy: boolean
  remoteAdmitted: boolean
  mcpLegacy: ReactNode
  onClose(): void
  /** Called after the closing animation. */
  onClosed(): void
  onGo(id: ConsentKind): void
  onRetry(id: ConsentKind): void
  onConnectApp(serverUrl: string): Promise<void>
}

/** The one dialog of the Integrations page. It shows the step that it is given and decides nothing. */
export function ConnectionSheet(props: ConnectionSheetProps) {
  const { step, busy, onClose } = props
  // The last step stays through the closing animation.
  const [shown, setShown] = useState(step)
  if (step && step !== shown) setShown(step)
  return (
    <Dialog
      open={step !== null}
      onOpenChange={open => open || busy || onClose()}
      onOpenChangeComplete={open => open || props.onClosed()}
    >
      <DialogContent
        className={CONSENT_DIALOG_CLASS}
        hideCloseButton={shown?.kind !== 'custom' && shown?.kind !== 'linkedin-browser'}
        // While it fades out, a second click must not confirm again.
        inert={step === null}
      >
        {shown && <StepBody {...props} step={shown} />}
      </DialogContent>
    </Dialog>
  )
}

function StepBody({ step, ...sheet }: ConnectionSheetProps & { step: ConnectionSheetStep }) {
  const { onMac, onClose } = sheet
  switch (step.kind) {
    case 'consent':
      return <ConsentBody id={step.id} onMac={onMac} busy={sheet.busy} onGo={() => sheet.onGo(step.id)} />
    case 'waiting':
      return <WaitingBody id={step.id} onMac={onMac} />
    case 'error':
      return <ErrorBody message={step.message} onRetry={() => sheet.onRetry(step.id)} onClose={onClose} />
    case 'mcp':
      return (
        <McpBody remoteAdmitted={sheet.remoteAdmitted} legacy={sheet.mcpLegacy} onConnectApp={sheet.onConnectApp} />
      )
    case 'confirm':
      return <ConfirmBody key={step.title} step={step} onClose={onClose} />
    case 'imessage':
      return (
        <div className="px-9 py-7">
          <IMessageSheet variant="desktop" initialPhone={step.initialPhone} onLinked={step.onLinked} />
        </div>
      )
    case 'linkedin-browser':
      return step.body
    case 'custom':
      return (
        <div className="flex flex-col gap-4 p-(--sheet-inset)">
          <DialogTitle className="pr-8 wrap-break-word">{step.title}</DialogTitle>
          {step.body}
        </div>
      )
  }
}
