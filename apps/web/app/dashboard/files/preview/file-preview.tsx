import type { FileAttachment } from '@zenqo/contracts/documents/documents.ts'
import { useState } from 'react'
import { FileCard } from '../downloads.tsx'
import { useFileContent } from './use-file-content.ts'

// Not cut: an address would be copied without its end.
const CELL = 'max-w-80 px-3.5 py-2 text-left align-top wrap-break-word'

/** Every failure ends in the card, which still offers the download. */
export function FilePreview({ file }: { file: FileAttachment }) {
  const content = useFileContent(file)
  const [isBroken, setBroken] = useState(false)
  if (content.state === 'loading') return <div data-file-preview="loading" aria-busy="true" className="min-h-60" />
  if (content.state === 'rows') return <SheetTable rows={content.rows} label={file.name} />
  if (content.state !== 'image' || isBroken) return <FileCard file={file} />
  return (
    <img
      data-file-preview="image"
      src={content.url}
      alt={file.name}
      className="max-w-full self-start rounded-lg"
      onError={() => setBroken(true)}
    />
  )
}

function SheetTable({ rows, label }: { rows: readonly string[][]; label: string }) {
  const width = Math.max(...rows.map(row => row.length))
  const [header = [], ...body] = rows.map(row => Array.from({ length: width }, (_, column) => row[column] ?? ''))
  return (
    <div data-file-table="" className="overflow-x-auto rounded-lg border border-hairline-strong">
      <table aria-label={label} className="w-max min-w-full text-sm text-ink-2 tabular-nums">
        <thead className="bg-surface-1 text-ink-3">
          <tr>
            {header.map((cell, column) => (
              <th key={column} scope="col" className={`${CELL} font-medium`}>
                {cell}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {body.map((cells, row) => (
            <tr key={row} className="border-t border-hairline">
              {cells.map((cell, column) => (
                <td key={column} className={CELL}>
                  {cell}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
