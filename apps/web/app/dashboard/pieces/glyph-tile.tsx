import type { Glyph } from '@zenqo/ui/icons/glyph.ts'

/** Stands where a portrait would, for what has none. */
export const GlyphTile = ({ icon: Icon }: { icon: Glyph }) => (
  <span className="grid size-10 shrink-0 place-items-center rounded-md bg-surface-2 text-ink-3">
    <Icon size={20} />
  </span>
)
