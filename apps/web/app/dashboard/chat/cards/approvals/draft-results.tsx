import type { OutboundDraft } from '@zenqo/contracts/chat/outbound-draft.ts'
import type { OpenComposer } from '../../message/callbacks.ts'
import { disclosedNoteNames } from '../tool-result.ts'
import { InlineOutboundDraftCard, type InlineOutboundDraftCardProps } from './outbound-draft-card.tsx'

const CONFLICT_COPY =
  'This draft changed before the edit was saved. Nothing was overwritten; the latest version is below.'

/** A draft, with a warning when it quotes private notes. */
export function DraftResultCard(props: InlineOutboundDraftCardProps) {
  const names = disclosedNoteNames(props.draft)
  return (
    <>
      <InlineOutboundDraftCard {...props} />
      {names.length > 0 && (
        <p className="mt-1 text-[0.9em] text-activity">
          {`Includes your private note about ${names.join(' and ')}. Both recipients will see it.`}
        </p>
      )}
    </>
  )
}

interface DraftConflictCardProps {
  draft: OutboundDraft | undefined
  onOpenComposer: OpenComposer | undefined
}

export const DraftConflictCard = ({ draft, onOpenComposer }: DraftConflictCardProps) => (
  <div className="flex flex-col gap-1.5">
    <p role="status" className="text-ink-2">
      {CONFLICT_COPY}
    </p>
    {draft && <DraftResultCard draft={draft} onOpenComposer={onOpenComposer} />}
  </div>
)
