/*
 * Has a desktop user scan a code with the iPhone and then waits for the text to arrive. Nothing
 * here ends the wait: the sheet swaps this step for another when the flow's state changes. The
 * number below leads back to changing it.
 */
import { DialogDescription, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { prettyPhone } from '../phone-number/phone-number.ts'
import { NumberLine } from '../pieces/number-line.tsx'
import { ScanTile } from '../pieces/scan-tile.tsx'
import { IMESSAGE_COPY as COPY } from './copy.ts'
import type { IMessageFlow } from './use-imessage-flow.ts'

/**
 * While smsUrl is null the tile is left out, but the waiting line and the number stay.
 */
export const ScanStep = ({ flow }: { flow: IMessageFlow }) => (
  <div className="flex flex-col items-center gap-5 text-center">
    <div className="flex flex-col gap-1.5">
      <DialogTitle>{COPY.scanTitle}</DialogTitle>
      <DialogDescription>{COPY.scanLine}</DialogDescription>
    </div>
    {flow.state.smsUrl !== null && <ScanTile smsUrl={flow.state.smsUrl} />}
    <p role="status" className="flex items-center gap-2 type-secondary text-ink-3">
      <span aria-hidden="true" className="size-[7px] animate-breathe rounded-pill bg-brand" />
      {COPY.waiting}
    </p>
    <NumberLine phone={prettyPhone(flow.state.phone)} onChange={flow.change} />
  </div>
)
