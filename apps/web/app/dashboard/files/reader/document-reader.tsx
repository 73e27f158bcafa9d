import type { OwnedDocument } from '@zenqo/contracts/documents/documents.ts'
import { openComputerFile } from '../../chat/computer-files.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { exportDocument } from '../document-api.ts'
import { documentName, documentSubtitle, payloadStatus, soleAttachment } from '../document-display.ts'
import { AttachedFiles, DownloadButton } from '../downloads.tsx'
import { FilePreview } from '../preview/file-preview.tsx'
import { DocumentProse } from '../prose/document-prose.tsx'
import { EntityImagesContext } from '../prose/entity-pill.tsx'
import { SharePopover } from '../share/share-popover.tsx'
import { ReadingFrame } from './reading-frame.tsx'
import { FailedCard, WritingBody } from './unfinished-bodies.tsx'
import { useAskPanelOnFile } from './use-ask-panel-on-file.ts'

const STOPPED_EMPTY = 'Qiro stopped before this was written. Ask Qiro to try again.'

export function DocumentReader({ document }: { document: OwnedDocument }) {
  const scope = useDashboardScope()
  const status = payloadStatus(document)
  const file = soleAttachment(document)
  useAskPanelOnFile(document)

  const actions = (
    <>
      <DownloadButton download={() => (file ? openComputerFile(file, scope) : exportDocument(document, 'md'))} />
      <SharePopover document={document} />
    </>
  )
  return (
    <ReadingFrame actions={actions}>
      <h1 className="type-display text-[40px] leading-[1.1] wrap-anywhere text-ink-1">{documentName(document)}</h1>
      <article data-file-state={status} className="mt-3 flex flex-col gap-8 select-text">
        <p className="text-sm text-ink-3 tabular-nums">{documentSubtitle(document)}</p>
        {!file && <AttachedFiles attachments={document.attachments} />}
        <EntityImagesContext value={document.images}>
          <DocumentBody document={document} status={status} />
        </EntityImagesContext>
        {document.sourcesLine && (status === 'ready' || status === 'stopped') && (
          <p className="type-caption text-ink-4">{document.sourcesLine}</p>
        )}
      </article>
    </ReadingFrame>
  )
}

function DocumentBody({ document, status }: { document: OwnedDocument; status: string }) {
  const file = soleAttachment(document)
  if (status === 'writing') return <WritingBody blocks={document.blocks} />
  if (status === 'failed') return <FailedCard document={document} />
  if (file) return <FilePreview file={file} />
  if (document.blocks.length > 0) return <DocumentProse blocks={document.blocks} />
  return status === 'stopped' && <p className="text-body text-ink-3">{STOPPED_EMPTY}</p>
}
