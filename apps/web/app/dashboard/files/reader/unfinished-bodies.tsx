import { type Block, blocksPlainText } from '@zenqo/contracts/documents/blocks.ts'
import type { OwnedDocument } from '@zenqo/contracts/documents/documents.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { PlaceholderBar } from '@zenqo/ui/loading/placeholder-shapes.tsx'
import { useAskAboutFile } from '../../chat/ask-file.ts'
import { DocumentProse } from '../prose/document-prose.tsx'
import { useOneAtATime } from '../use-one-at-a-time.ts'

const WRITING_EMPTY = 'Qiro is writing this. It will be here when it is ready.'
const FAILED_TITLE = 'Qiro couldn’t finish this'
const FAILED_REASON = 'Something went wrong before Qiro could finish.'
const TRY_AGAIN = 'Try again'
const TRY_OTHER_SOURCES = 'Try with other sources'
const SKELETON_WIDTHS = ['92%', '86%', '74%', '88%', '61%']

export const WritingBody = ({ blocks }: { blocks: readonly Block[] }) => (
  <div>
    {blocks.length > 0 ? <DocumentProse blocks={blocks} /> : <p className="text-body text-ink-3">{WRITING_EMPTY}</p>}
    <div data-file-skeleton="" aria-hidden="true" className="mt-7 flex animate-breathe flex-col gap-4.5">
      {SKELETON_WIDTHS.map(width => (
        <PlaceholderBar key={width} width={width} />
      ))}
    </div>
  </div>
)

const failedReason = (blocks: readonly Block[]) =>
  blocksPlainText(blocks)
    .map(line => line.trim())
    .filter(Boolean)
    .join(' ') || FAILED_REASON

export function FailedCard({ document: { id, title, blocks } }: { document: OwnedDocument }) {
  const { run: ask, isBusy } = useOneAtATime(useAskAboutFile(id))
  return (
    <div className="rounded-xl border border-hairline-strong bg-surface-1 p-5">
      <h2 className="type-title-3 text-ink-1">{FAILED_TITLE}</h2>
      <p className="type-body mt-1 text-ink-3">{failedReason(blocks)}</p>
      <div className="mt-5 flex flex-wrap gap-2">
        <Button disabled={isBusy} onClick={() => ask(`Try "${title}" again.`)}>
          {TRY_AGAIN}
        </Button>
        <Button variant="secondary" disabled={isBusy} onClick={() => ask(`Try "${title}" again with other sources.`)}>
          {TRY_OTHER_SOURCES}
        </Button>
      </div>
    </div>
  )
}
