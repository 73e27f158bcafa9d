import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'

export type FileGlyphKind = 'document' | 'table'

const GLYPHS = { document: SEMANTIC_ICONS['status.document'], table: SEMANTIC_ICONS['status.spreadsheet'] }

export function FileGlyph({ kind, size = 17 }: { kind: FileGlyphKind; size?: number }) {
  const Glyph = GLYPHS[kind]
  return <Glyph aria-hidden="true" size={size} strokeWidth={1.6} className="shrink-0" />
}

export const FileTile = ({ kind, size = 32 }: { kind: FileGlyphKind; size?: number }) => (
  <span
    className="grid shrink-0 place-items-center rounded-md border border-hairline-strong bg-surface-1 text-ink-3"
    style={{ width: size, height: size }}
  >
    <FileGlyph kind={kind} />
  </span>
)
