import type { WorkStep } from '@zenqo/contracts/chat/messages.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useState, type ReactNode } from 'react'
import { thoughtsFoldLabel, thoughtsOutcome } from './work-steps.ts'

const ExpandIcon = SEMANTIC_ICONS['navigation.expand']

export interface EarlierAsk {
  ask: { id: string; text: string }
  steps: readonly WorkStep[]
}

interface WorkStreamProps {
  steps: readonly WorkStep[]
  earlier?: readonly EarlierAsk[] | undefined
  live: boolean
  presentation?: 'rail' | 'fold'
}

/** The steps that the assistant took for a question. */
export function WorkStream({ steps, earlier = [], live, presentation = 'rail' }: WorkStreamProps) {
  return (
    <section aria-label="Thoughts" data-live={live} className="text-sm">
      {presentation === 'fold' ? (
        <FoldedSteps steps={steps}>
          {thoughtsFoldLabel(steps)}
          <ExpandIcon size={14} className="transition-transform group-aria-expanded/fold:rotate-180" />
        </FoldedSteps>
      ) : (
        <StepList steps={steps} />
      )}
      {presentation === 'rail' && earlier.length > 0 && (
        <div className={cn(steps.length > 0 && 'mt-4 border-t border-hairline pt-3')}>
          <h4 className="section-label mb-1">Earlier</h4>
          <ul>
            {earlier.map(turn => (
              <EarlierTurn key={turn.ask.id} turn={turn} />
            ))}
          </ul>
        </div>
      )}
    </section>
  )
}

export function EarlierTurn({ turn: { ask, steps } }: { turn: EarlierAsk }) {
  return (
    <li>
      <FoldedSteps steps={steps}>
        <span className="min-w-0 flex-1 truncate">{ask.text}</span>
        <span className="shrink-0 pl-2 text-xs text-ink-4 tabular-nums">{thoughtsOutcome(steps)}</span>
      </FoldedSteps>
    </li>
  )
}

function FoldedSteps({ steps, children }: { steps: readonly WorkStep[]; children: ReactNode }) {
  const [isExpanded, setExpanded] = useState(false)
  return (
    <>
      <button
        type="button"
        aria-expanded={isExpanded}
        onClick={() => setExpanded(!isExpanded)}
        className={`group/fold flex h-7 w-full items-center gap-1 rounded-sm text-left text-ink-3 transition-colors hover:text-ink-1 ${focusRing}`}
      >
        {children}
      </button>
      {isExpanded && <StepList steps={steps} folded />}
    </>
  )
}

export function StepList({ steps, folded = false }: { steps: readonly WorkStep[]; folded?: boolean }) {
  return (
    <ol className={cn('flex flex-col', folded ? 'my-1 gap-1.5 border-l border-hairline-strong pl-3' : 'gap-2.5')}>
      {steps.map(({ id, label, detail, state, kind }) => (
        <li
          key={id}
          data-work-step={id}
          data-state={state}
          data-kind={kind}
          className={cn('leading-snug', kind === 'answered' && 'flex items-baseline justify-between gap-3')}
        >
          <p className={state === 'active' ? 'font-medium text-ink-1' : 'text-ink-2'}>{label}</p>
          {detail && <p className="mt-0.5 text-xs text-ink-4 tabular-nums">{detail}</p>}
        </li>
      ))}
    </ol>
  )
}
