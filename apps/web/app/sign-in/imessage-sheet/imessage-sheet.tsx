import { CodeStep } from './code-step.tsx'
import { ConsentStep } from './consent-step.tsx'
import { ScanStep } from './scan-step.tsx'
import { type IMessageFlowOptions, useIMessageFlow } from './use-imessage-flow.ts'

/** What a dialog shows in which the user links an iMessage number. `onLinked` is to close it. */
export function IMessageSheet(props: IMessageFlowOptions) {
  const { variant } = props
  const flow = useIMessageFlow(props)
  switch (flow.state.step) {
    case 'in':
      return null
    case 'code':
      return <CodeStep flow={flow} variant={variant} />
    case 'text':
      if (variant === 'desktop') return <ScanStep flow={flow} />
  }
  return <ConsentStep flow={flow} variant={variant} />
}
