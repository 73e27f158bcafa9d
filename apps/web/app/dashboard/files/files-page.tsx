import type { FileListRow } from '@zenqo/contracts/documents/documents.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useState } from 'react'
import { FileTile } from '../chat/file-tile.tsx'
import { fileHref } from '../navigation/addresses.ts'
import { Link } from '../navigation/link.tsx'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { FindField } from '../pieces/find-field.tsx'
import { HomeBackPill } from '../pieces/home-back-pill.tsx'
import { TopBar } from '../pieces/top-bar.tsx'
import { fileGlyph, fileSections, isBeingWritten } from './document-display.ts'
import { useFileList } from './use-documents.ts'

const TITLE = 'Files'
const FIND_A_FILE = 'Find a file'
const NO_MATCH = 'No file has that name.'
const FILES_EMPTY = 'Longer answers from Qiro land here as files.'
const FILES_FAILED = 'Your files could not be loaded. Reload to try again.'

export default function FilesPage() {
  const { rows, failed } = useFileList()
  const [query, setQuery] = useState('')
  const hasRows = !failed && Boolean(rows?.length)
  const outcome = hasRows ? 'content' : 'empty'
  usePrimaryViewReady(failed || rows !== null, failed ? 'error' : outcome)

  return (
    <div className="flex h-full flex-col">
      <TopBar leading>
        <HomeBackPill />
      </TopBar>
      <div className="min-h-0 flex-1 overflow-y-auto px-6 [scrollbar-gutter:stable_both-edges]">
        <div className="mx-auto max-w-[680px] pt-12 pb-16">
          <div className="flex h-10 items-center justify-between gap-6 [--field-height:36px]">
            <h1 className="type-display text-ink-1">{TITLE}</h1>
            {hasRows && <FindField label={FIND_A_FILE} value={query} onChange={setQuery} className="w-60" />}
          </div>
          {failed ? <Notice text={FILES_FAILED} /> : rows && <FileSections rows={rows} query={query} />}
        </div>
      </div>
    </div>
  )
}

const Notice = ({ text }: { text: string }) => <p className="type-body mt-8 text-ink-3">{text}</p>

function FileSections({ rows, query }: { rows: readonly FileListRow[]; query: string }) {
  const sections = fileSections(rows, query)
  if (sections.length === 0) return <Notice text={rows.length === 0 ? FILES_EMPTY : NO_MATCH} />
  return sections.map(section => (
    <section key={section.rows[0]?.id} aria-label={section.label || TITLE} className="mt-8">
      {section.label && <h2 className="section-label mb-2">{section.label}</h2>}
      <ul className="-mx-3">
        {section.rows.map(row => (
          <FileRow key={row.id} row={row} />
        ))}
      </ul>
    </section>
  ))
}

function FileRow({ row }: { row: FileListRow }) {
  const name = row.name ?? row.title
  return (
    <li>
      <Link
        href={fileHref(row.id)}
        title={name}
        className={cn('flex h-13 items-center gap-3 rounded-lg px-3 hover:bg-surface-1', focusRing)}
      >
        <FileTile kind={fileGlyph(row.name)} />
        <span className="type-body flex-1 truncate text-ink-1">{name}</span>
        <span
          data-file-meta={isBeingWritten(row) ? 'act' : 'quiet'}
          className="type-caption shrink-0 text-ink-4 tabular-nums data-[file-meta=act]:font-medium data-[file-meta=act]:text-ink-1"
        >
          {row.meta ?? row.label}
        </span>
      </Link>
    </li>
  )
}
