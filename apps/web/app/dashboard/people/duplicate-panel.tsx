import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { settle } from '@zenqo/ui/buttons/settle.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Section } from '@zenqo/ui/panels/section.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { PanelColumn } from '../rail/panel-column.tsx'
import { ContextPanelLoading, ContextPanelUnavailable } from '../rail/panel-states.tsx'
import type { DuplicateView, PanelProps } from '../rail/views.ts'
import { CandidateCard } from './duplicates/candidate-card.tsx'
import { type DuplicateItem, useDuplicateItems } from './duplicates/duplicate-items.ts'
import { type Decision, pickedCandidate, reviewKey } from './duplicates/duplicates-store.ts'
import { ChannelMark } from './duplicates/marks.tsx'
import { onDecision } from './duplicates/on-decision.ts'
import { useDuplicates } from './duplicates/use-duplicates.ts'

const { 'action.link': MergeGlyph, 'status.unlinked': DifferentGlyph, 'action.archive': ArchiveGlyph } = SEMANTIC_ICONS

export function DuplicatePanelContainer({ view }: PanelProps<DuplicateView>) {
  const { items, isLoading } = useDuplicateItems()
  const { hidden } = useDuplicates()
  const item = items.find(each => each.id === view.itemId && !hidden.has(reviewKey(each)))
  if (item) return <DuplicatePanel item={item} />
  return isLoading ? <ContextPanelLoading /> : <ContextPanelUnavailable title="Hover a row to see it here." />
}

function DuplicatePanel({ item }: { item: DuplicateItem }) {
  const { store, picks, busy } = useDuplicates()
  const picked = pickedCandidate(item, picks)
  const isChoice = item.candidates.length > 1
  const decide = (decision: Decision) => onDecision(() => store.decideDuplicate(item, decision))
  return (
    <PanelColumn>
      <p className="type-secondary text-ink-3">These might be duplicates, but differences prevent auto-merge.</p>
      <div className="flex items-center gap-3">
        <PersonAvatar pixels={40} name={item.name} />
        <div className="min-w-0">
          <h2 className="type-row truncate text-ink-1">{item.name}</h2>
          <p className="type-secondary flex items-center gap-1.5 text-ink-3">
            <ChannelMark channel={item.channel} size={14} />
            <span className="truncate select-text">{item.display}</span>
          </p>
        </div>
      </div>
      <Section title={isChoice ? 'Which one is it?' : 'Merge into'}>
        <div role={isChoice ? 'radiogroup' : 'group'} aria-label="Merge into" className="flex flex-col gap-2">
          {item.candidates.map(candidate => (
            <CandidateCard
              key={candidate.id}
              candidate={candidate}
              isPicked={candidate === picked}
              onPick={isChoice ? () => store.pickCandidate(item.id, candidate.id) : undefined}
            />
          ))}
        </div>
      </Section>
      <div key={item.id} ref={settle} className="flex items-center gap-2">
        <Button disabled={busy} onClick={decide('same')}>
          <MergeGlyph />
          Merge
        </Button>
        <Button variant="secondary" disabled={busy} onClick={decide('different')}>
          <DifferentGlyph />
          Different
        </Button>
        <IconButton tooltip="Archive" className="ml-auto" disabled={busy || picked?.isSelf} onClick={decide('archive')}>
          <ArchiveGlyph />
        </IconButton>
      </div>
    </PanelColumn>
  )
}
