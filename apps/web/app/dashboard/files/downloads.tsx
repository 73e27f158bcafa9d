import type { FileAttachment } from '@zenqo/contracts/documents/documents.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { openComputerFile } from '../chat/computer-files.ts'
import { FileTile } from '../chat/file-tile.tsx'
import { fileGlyph } from './document-display.ts'
import { useOneAtATime } from './use-one-at-a-time.ts'

export const DOWNLOAD_LABEL = 'Download'
const ATTACHED_LABEL = 'Attached'
const DownloadGlyph = SEMANTIC_ICONS['action.download']

function useFileDownload() {
  const scope = useDashboardScope()
  return useOneAtATime((file: FileAttachment) => openComputerFile(file, scope))
}

export function DownloadButton({ download }: { download: () => Promise<unknown> }) {
  const { run, isBusy } = useOneAtATime(download)
  return (
    <IconButton
      tooltip={DOWNLOAD_LABEL}
      aria-busy={isBusy}
      className="aria-busy:animate-breathe"
      onClick={() => run(undefined)}
    >
      <DownloadGlyph />
    </IconButton>
  )
}

export function AttachedFiles({ attachments }: { attachments: readonly FileAttachment[] }) {
  const { run, running } = useFileDownload()
  if (attachments.length === 0) return null
  return (
    <section aria-label={ATTACHED_LABEL}>
      <h2 className="section-label mb-2.5">{ATTACHED_LABEL}</h2>
      <div className="flex flex-wrap gap-2">
        {attachments.map(file => (
          <button
            key={file.id}
            type="button"
            title={`${DOWNLOAD_LABEL} ${file.name}`}
            data-file-attachment={file.id}
            aria-busy={file === running}
            onClick={() => run(file)}
            className={cn(
              'flex h-10 max-w-full items-center gap-2.5 rounded-lg border border-hairline-strong pr-3 pl-2 text-ink-3 transition-colors hover:bg-surface-1 aria-busy:animate-breathe',
              focusRing,
            )}
          >
            <span className="rounded-sm bg-surface-2 px-1.5 py-1 text-[10px] font-semibold">{file.kind}</span>
            <span className="type-row truncate text-ink-1">{file.name}</span>
            <span className="type-caption shrink-0">{file.size}</span>
            <DownloadGlyph aria-hidden="true" size={15} className="shrink-0" />
          </button>
        ))}
      </div>
    </section>
  )
}

/** Stands in for a file that has no preview. */
export function FileCard({ file }: { file: FileAttachment }) {
  const { run, isBusy } = useFileDownload()
  return (
    <div data-file-card="" className="flex items-center gap-3 rounded-xl border border-hairline-strong p-4">
      <FileTile kind={fileGlyph(file.name)} size={40} />
      <div className="min-w-0 flex-1">
        <p className="type-title-3 truncate text-ink-1">{file.name}</p>
        <p className="type-caption text-ink-3">{file.size}</p>
      </div>
      <Button variant="secondary" aria-busy={isBusy} className="aria-busy:animate-breathe" onClick={() => run(file)}>
        <DownloadGlyph />
        {DOWNLOAD_LABEL}
      </Button>
    </div>
  )
}
