import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useMemo, useRef, useState } from 'react'
import { reportUnopenedFile } from '../../../window/report-unopened-file.ts'
import { saveServerFile } from '../../../window/save-file.ts'
import { useBusy } from '../../pieces/use-busy.ts'
import {
  type AttachmentChip,
  attachmentSizeLabel,
  attachmentUrl,
  isPreviewableType,
  visibleAttachmentChips,
} from '../../mailbox/attachment-chips.ts'
import { AttachmentPreview } from './attachment-preview.tsx'

const DownloadGlyph = SEMANTIC_ICONS['action.download']
const LoadingGlyph = SEMANTIC_ICONS['status.loading']
const COPY = { label: 'Attachments', download: 'Download' }
const FACE = 'flex h-full min-w-0 flex-1 items-center gap-2.5 rounded-lg pl-2.5 text-left'

export interface AttachmentListProps {
  messageId: string
  /** As stored on the message. */
  attachments: unknown
  bodyHtml: string | null
  bodyLoaded: boolean
}

/** A message's files. Images and PDFs open in a preview; any other file is saved, never opened as a page. */
export function AttachmentList({ messageId, attachments, bodyHtml, bodyLoaded }: AttachmentListProps) {
  const chips = useMemo(
    () => visibleAttachmentChips(attachments, { html: bodyHtml, loaded: bodyLoaded }),
    [attachments, bodyHtml, bodyLoaded],
  )
  const [index, setIndex] = useState<number | null>(null)
  const list = useRef<HTMLUListElement>(null)
  if (chips.length === 0) return null

  const items = chips.flatMap(({ id, ...chip }) => (id && isPreviewableType(chip.mimeType) ? { ...chip, id } : []))
  return (
    <>
      <ul ref={list} aria-label={COPY.label} className="mt-4 flex flex-wrap gap-2">
        {chips.map(chip => {
          const position = items.findIndex(({ key }) => key === chip.key)
          const onPreview = position < 0 ? undefined : () => setIndex(position)
          return <Chip key={chip.key} messageId={messageId} chip={chip} onPreview={onPreview} />
        })}
      </ul>
      <AttachmentPreview
        messageId={messageId}
        items={items}
        index={index}
        onIndexChange={setIndex}
        onClose={() => setIndex(null)}
        returnFocusTo={key => list.current?.querySelector(`[data-attachment="${key}"]`) ?? null}
      />
    </>
  )
}

function Chip({
  messageId,
  chip,
  onPreview,
}: {
  messageId: string
  chip: AttachmentChip
  onPreview: (() => void) | undefined
}) {
  const { key, id, filename, mimeType } = chip
  const { busy, run } = useBusy()
  const save = () =>
    void run(async () => {
      if (id)
        await saveServerFile(attachmentUrl(messageId, id), filename).catch(() =>
          reportUnopenedFile({ id: filename, name: filename }, save),
        )
    })
  return (
    <li
      title={mimeType ?? undefined}
      className={cn(
        'flex h-13 w-[250px] max-w-full items-center rounded-lg border border-hairline-strong',
        id && 'transition-colors hover:bg-surface-1',
      )}
    >
      {id ? (
        <>
          <button
            type="button"
            data-attachment={key}
            aria-haspopup={onPreview && 'dialog'}
            onClick={onPreview ?? save}
            className={cn(FACE, focusRing)}
          >
            <ChipFace chip={chip} />
          </button>
          <button
            type="button"
            aria-label={`${COPY.download} ${filename}`}
            title={COPY.download}
            aria-busy={busy}
            onClick={save}
            className={cn(
              'flex size-11 shrink-0 items-center justify-center rounded-lg text-ink-3 transition-colors hover:text-ink-1',
              focusRing,
            )}
          >
            {busy ? (
              <LoadingGlyph size={16} className="animate-spin reduced-motion:animate-none" />
            ) : (
              <DownloadGlyph size={16} />
            )}
          </button>
        </>
      ) : (
        <div className={cn(FACE, 'pr-2.5')}>
          <ChipFace chip={chip} />
        </div>
      )}
    </li>
  )
}

const ChipFace = ({ chip: { badge, filename, size } }: { chip: AttachmentChip }) => (
  <>
    <span
      aria-hidden
      className="flex size-8 shrink-0 items-center justify-center rounded-sm bg-surface-2 text-[9px] font-semibold text-ink-2"
    >
      {badge}
    </span>
    <span className="min-w-0">
      <span className="type-row-dense block truncate text-ink-1">{filename}</span>
      {size !== null && <span className="type-meta block text-ink-3">{attachmentSizeLabel(size)}</span>}
    </span>
  </>
)
