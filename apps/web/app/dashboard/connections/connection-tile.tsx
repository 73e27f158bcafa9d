import { WhatsappGlyph } from '@zenqo/ui/icons/brand-glyphs.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ReactNode } from 'react'
import { GoogleMark, MicrosoftMark } from '../../sign-in/layer/provider-marks.tsx'
import { LinkIcon } from './icons.tsx'
import type { ConnectionKind } from './kinds.ts'

type TileSize = 'row' | 'start' | 'consent' | 'inline'

const HAIRLINE = 'after:absolute after:inset-0 after:rounded-[inherit] after:inset-ring after:inset-ring-hairline'
/** `glyph` scales a size that is given for a row's tile. */
const SIZES: Record<TileSize, { box: number; look: string; glyph: (size: number) => number }> = {
  row: { box: 28, look: `rounded-md ${HAIRLINE}`, glyph: size => size },
  start: { box: 30, look: 'rounded-md', glyph: size => size + 2 },
  consent: {
    box: 42,
    look: 'rounded-[11px] shadow-[0_2px_8px_rgb(0_0_0/0.14)] ring-1 ring-hairline-strong',
    glyph: size => size * 1.5,
  },
  inline: { box: 20, look: `rounded-sm ${HAIRLINE}`, glyph: size => (size * 20) / 28 },
}

const WHITE = 'bg-white text-black'
const RAISED = 'bg-surface-3 text-ink-1'

interface TileArt {
  colours?: string
  glyph: ReactNode
}

const asset = (name: string, size: number) => (
  <img
    src={`/settings/${name}.svg`}
    alt=""
    style={{ width: size, height: size }}
    className="max-w-none object-contain"
  />
)

function kindArt(kind: Exclude<ConnectionKind, 'assistant'>, size: TileSize): TileArt {
  const { box, glyph } = SIZES[size]
  switch (kind) {
    case 'gmail':
      return { colours: WHITE, glyph: <GoogleMark width={glyph(16)} height={glyph(16)} /> }
    case 'outlook':
      return { colours: WHITE, glyph: <MicrosoftMark width={glyph(16)} height={glyph(16)} /> }
    case 'notion':
      return { colours: WHITE, glyph: asset(kind, glyph(18)) }
    case 'slack':
      return { colours: WHITE, glyph: asset(kind, glyph(17)) }
    case 'whatsapp':
      return { colours: 'bg-[#25D366] text-white', glyph: <WhatsappGlyph size={glyph(17)} /> }
    case 'mcp':
      return { colours: RAISED, glyph: <LinkIcon size={glyph(16)} /> }
    default:
      return { glyph: asset(kind, box) }
  }
}

function assistantArt(name: string, size: TileSize): TileArt {
  const { glyph } = SIZES[size]
  if (/claude/i.test(name)) return { colours: 'bg-[#F5F0E8]', glyph: asset('claude', glyph(18)) }
  if (/chatgpt|openai/i.test(name)) return { colours: WHITE, glyph: asset('chatgpt', glyph(17)) }
  return { colours: RAISED, glyph: <span className="type-secondary text-ink-2">{[...name][0]?.toUpperCase()}</span> }
}

export interface ConnectionTileProps {
  kind: ConnectionKind
  /** The AI app's name, for the kind "assistant". */
  assistant?: string | undefined
  attention?: boolean | undefined
  size?: TileSize
  className?: string | undefined
}

/** Stands for a connection wherever one is shown. It is decorative: the caller labels the row. */
export function ConnectionTile({ kind, assistant = '', attention, size = 'row', className }: ConnectionTileProps) {
  const { box, look } = SIZES[size]
  const { colours, glyph } = kind === 'assistant' ? assistantArt(assistant, size) : kindArt(kind, size)
  return (
    <span aria-hidden="true" className={cn('relative inline-flex shrink-0', className)}>
      <span
        style={{ width: box, height: box }}
        className={cn('relative flex items-center justify-center overflow-hidden', look, colours)}
      >
        {glyph}
      </span>
      {attention && (
        <span className="absolute -top-[3px] -right-[3px] size-[9px] rounded-pill bg-(--state-attention) ring-2 ring-surface-0" />
      )}
    </span>
  )
}
