/*
 * Shows the step of linking in which the code is entered, on the desktop and on the phone. The
 * flow owns the state: the pieces read it and hand a typed code, a resend or a change of number
 * back to the flow.
 */
import { DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { prettyPhone } from '../phone-number/phone-number.ts'
import { CodeField } from '../pieces/code-field.tsx'
import { MessageLine } from '../pieces/message-line.tsx'
import { NumberLine } from '../pieces/number-line.tsx'
import { Resend } from '../pieces/resend.tsx'
import { IMESSAGE_COPY as COPY } from './copy.ts'
import type { IMessageFlow, IMessageFlowOptions } from './use-imessage-flow.ts'

/**
 * The desktop variant takes its heading from the dialog's title, while the phone variant has a
 * plain one and larger pieces.
 */
export const CodeStep = ({ flow, variant }: { flow: IMessageFlow; variant: IMessageFlowOptions['variant'] }) => (
  <div className="flex flex-col gap-4">
    {variant === 'desktop' ? (
      <DialogTitle>{COPY.codeTitle}</DialogTitle>
    ) : (
      <h2 className="type-title-2 text-ink-1">{COPY.codeTitle}</h2>
    )}
    <NumberLine phone={prettyPhone(flow.state.phone)} isLarge={variant === 'phone'} onChange={flow.change} />
    <CodeField state={flow.state} onCode={text => void flow.enterCode(text)} />
    <Resend state={flow.state} isLarge={variant === 'phone'} onResend={() => void flow.resend()} />
    <MessageLine message={flow.state.message} />
  </div>
)
