import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Popover, PopoverContent, PopoverTrigger } from '@zenqo/ui/layers/popover.tsx'
import { useState } from 'react'
import { dispatchOpenAgentPanel } from '../../../shell-signals/agent-panel.ts'
import type { TabEdit } from '../plan-tab-edit.ts'
import { addableTabs, type ResolvedSplit } from '../split-catalog.ts'
import { useInboxTabEdit } from '../use-inbox-tab-edit.ts'
import { POPOVER_ROW, TwoLines } from './step-frame.tsx'
import { TeamStep } from './team-step.tsx'
import { VipStep } from './vip-step.tsx'

const AddGlyph = SEMANTIC_ICONS['action.add']
const DisclosureGlyph = SEMANTIC_ICONS['navigation.disclosure']
const COPY = {
  title: 'Add a tab',
  allOn: 'Every tab is on.',
  ask: 'Ask Qiro for another tab',
  askLine: 'Say it in your words, like investors or receipts',
}

/** These tabs need their senders chosen first. */
const hasStep = (slug: string) => slug === 'team' || slug === 'vip'

export interface AddTabPopoverProps {
  splits: readonly ResolvedSplit[]
  onAdded: (slug: string) => void
  sideOffset: number
}

/** The "+" that turns a hidden split into a tab. */
export function AddTabPopover({ splits, onAdded, sideOffset }: AddTabPopoverProps) {
  const edit = useInboxTabEdit(splits)
  const [isOpen, setOpen] = useState(false)
  const [step, setStep] = useState<'list' | 'team' | 'vip'>('list')
  const offered = addableTabs(splits)
  const back = () => setStep('list')

  function handleOpenChange(open: boolean) {
    // Reset on opening, so that the step doesn't change during the exit animation.
    if (open) back()
    setOpen(open)
  }

  async function add(tab: Omit<TabEdit & { kind: 'add' }, 'kind'>) {
    if (!(await edit({ kind: 'add', ...tab }))) return
    setOpen(false)
    onAdded(tab.slug)
  }

  function askQiro() {
    setOpen(false)
    dispatchOpenAgentPanel({ source: 'ask-ai' })
  }

  return (
    <Popover open={isOpen} onOpenChange={handleOpenChange}>
      <PopoverTrigger asChild>
        <IconButton
          size="sm"
          aria-label={COPY.title}
          className="data-popup-open:bg-surface-2 data-popup-open:text-ink-1"
        >
          <AddGlyph />
        </IconButton>
      </PopoverTrigger>
      <PopoverContent
        aria-label={COPY.title}
        align="start"
        alignOffset={-6}
        sideOffset={sideOffset}
        className="w-84 p-1.5"
      >
        {step === 'team' && (
          <TeamStep onBack={back} onConfirm={senderDomains => void add({ slug: step, senderDomains })} />
        )}
        {step === 'vip' && <VipStep onBack={back} onConfirm={senderEmails => void add({ slug: step, senderEmails })} />}
        {step === 'list' && (
          <>
            <h2 className="section-label px-2.5 py-2">{COPY.title}</h2>
            {offered.map(({ slug, name, description }) => (
              <button
                key={slug}
                type="button"
                className={POPOVER_ROW}
                onClick={() => (hasStep(slug) ? setStep(slug) : void add({ slug }))}
              >
                <TwoLines title={name} line={description} />
                {hasStep(slug) && <DisclosureGlyph aria-hidden="true" size={16} className="shrink-0 text-ink-4" />}
              </button>
            ))}
            {offered.length === 0 && <p className="type-secondary px-2.5 py-1.5 text-ink-3">{COPY.allOn}</p>}
            <hr className="-mx-1.5 my-1.5 border-hairline" />
            <button type="button" className={POPOVER_ROW} onClick={askQiro}>
              <TwoLines title={COPY.ask} line={COPY.askLine} />
            </button>
          </>
        )}
      </PopoverContent>
    </Popover>
  )
}
