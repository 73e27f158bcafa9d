import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { type KeyboardEvent, useRef, useState } from 'react'
import { reportUnopenedFile } from '../../../window/report-unopened-file.ts'
import { saveFile } from '../../../window/save-file.ts'
import { PdfView } from './pdf-view.tsx'
import { type PreviewFile, type PreviewItem, usePreviewFile } from './use-preview-file.ts'

const StepGlyph = SEMANTIC_ICONS['navigation.disclosure']
const COPY = {
  untitled: 'Attachment',
  previous: 'Previous attachment',
  next: 'Next attachment',
  download: 'Download',
  loading: 'Loading preview',
  failed: 'This file can not be previewed here.',
}
const KEY_STEPS: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 }

export interface AttachmentPreviewProps {
  messageId: string
  items: readonly PreviewItem[]
  /** Null while it is closed. */
  index: number | null
  onIndexChange: (index: number) => void
  onClose: () => void
  /** Returns the control to focus after closing, by the key of the item that was shown last. */
  returnFocusTo: (key: number) => HTMLElement | null
}

export function AttachmentPreview({
  messageId,
  items,
  index,
  onIndexChange,
  onClose,
  returnFocusTo,
}: AttachmentPreviewProps) {
  const isOpen = index !== null && index < items.length
  // The last item stays while the dialog fades out.
  const [shownIndex, setShownIndex] = useState(0)
  if (isOpen && index !== shownIndex) setShownIndex(index)
  const [isInUse, setInUse] = useState(false)
  if (isOpen && !isInUse) setInUse(true)
  const item = items[shownIndex]
  const { file, hasFailed, reportUnreadable } = usePreviewFile(messageId, isInUse ? item : undefined)
  const title = item?.filename ?? COPY.untitled
  const sheet = useRef<HTMLDivElement>(null)
  const save = () =>
    file && void saveFile(title, file.blob).catch(() => reportUnopenedFile({ id: title, name: title }, save))

  function step(by: number) {
    if (!items[shownIndex + by]) return
    onIndexChange(shownIndex + by)
    // The focused control may be disabled or gone next, and would take the arrow keys with it.
    if (!items[shownIndex + 2 * by] || !document.activeElement?.closest('header')) sheet.current?.focus()
  }

  function handleKeyDown(event: KeyboardEvent) {
    const by = KEY_STEPS[event.key]
    if (!by) return
    event.preventDefault()
    step(by)
  }

  return (
    <Dialog open={isOpen} onOpenChange={open => open || onClose()} onOpenChangeComplete={setInUse}>
      <DialogContent
        ref={sheet}
        initialFocus={sheet}
        finalFocus={() => (item ? returnFocusTo(item.key) : null)}
        onKeyDown={handleKeyDown}
        className="h-[min(760px,100dvh-48px)] max-h-none w-[calc(100vw-32px)] max-w-[1000px] gap-0 overflow-hidden p-0"
      >
        <header className="flex h-15 shrink-0 items-center gap-1 border-b border-hairline pr-13 pl-5">
          <div className="min-w-0 flex-1">
            <DialogTitle className="type-row truncate">{title}</DialogTitle>
            <DialogDescription className="type-meta">{`${shownIndex + 1} of ${items.length}`}</DialogDescription>
          </div>
          <IconButton aria-label={COPY.previous} disabled={shownIndex === 0} onClick={() => step(-1)}>
            <StepGlyph className="-scale-x-100" />
          </IconButton>
          <IconButton aria-label={COPY.next} disabled={shownIndex >= items.length - 1} onClick={() => step(1)}>
            <StepGlyph />
          </IconButton>
          <Button
            variant="secondary"
            size="sm"
            className="ml-2"
            aria-label={`${COPY.download} ${title}`}
            disabled={!file}
            onClick={save}
          >
            {COPY.download}
          </Button>
        </header>
        <div className="type-secondary flex min-h-0 flex-1 items-center justify-center bg-surface-1 text-ink-3">
          <Stage key={item?.id} file={file} title={title} hasFailed={hasFailed} onError={reportUnreadable} />
        </div>
      </DialogContent>
    </Dialog>
  )
}

interface StageProps {
  file: PreviewFile | undefined
  title: string
  hasFailed: boolean
  onError: () => void
}

function Stage({ file, title, hasFailed, onError }: StageProps) {
  const loading = <p role="status">{COPY.loading}</p>
  if (hasFailed) return <p role="alert">{COPY.failed}</p>
  if (!file) return loading
  if (file.kind === 'pdf') return <PdfView blob={file.blob} title={title} fallback={loading} onError={onError} />
  return <img src={file.url} alt={title} onError={onError} className="size-full object-scale-down p-6" />
}
