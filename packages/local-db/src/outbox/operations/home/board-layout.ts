import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { utf8ByteLength } from '@zenqo/contracts/utf8-length.ts'

const TILE_IDS_V1 = [
  'continuity',
  'moved',
  'intros',
  'activity',
  'today',
  'actions',
  'nearby',
  'my_network',
  'discover_people',
  'top20',
  'irl',
  'notes',
]
const TILE_IDS_V2 = ['today', 'for_you', 'nearby', 'errands', 'intros']

/** How many columns and rows a tile takes. */
export const TILE_SIZES = { S: [1, 1], M: [2, 1], T: [1, 2], L: [2, 2], B: [2, 4], W: [4, 1] } as const

const MAX_TITLE_LENGTH = 28
const MAX_LAYOUT_BYTES = 8192
const MAX_ECHOED_ID = 64

export type BoardHost = 'web' | 'ios'

export interface BoardTile {
  id: string
  size: keyof typeof TILE_SIZES
  title?: string
}

/** Every tile of the version is in one of the two lists, once. */
export interface HomeBoardLayout {
  v: 1 | 2
  tiles: BoardTile[]
  removed: BoardTile[]
  learned: { arrangeHint: boolean }
}

export interface LayoutError {
  code:
    | 'too_large'
    | 'invalid_shape'
    | 'unknown_tile'
    | 'invalid_size'
    | 'invalid_title'
    | 'duplicate_tile'
    | 'missing_tile'
  tile?: string
}

const INVALID_SHAPE: LayoutError = { code: 'invalid_shape' }

/** The layout in its own form, or the first thing that is wrong with it. */
export function validateLayout(input: unknown, host: BoardHost = 'web'): Result<HomeBoardLayout, LayoutError> {
  const json = toJson(input)
  if (json === undefined) return err(INVALID_SHAPE)
  if (utf8ByteLength(json) > MAX_LAYOUT_BYTES) return err({ code: 'too_large' })
  if (!hasOnly(input, ['v', 'tiles', 'removed', 'learned'])) return err(INVALID_SHAPE)
  const { v, tiles, removed, learned } = input
  if ((v !== 1 && v !== 2) || !Array.isArray(tiles) || !Array.isArray(removed)) return err(INVALID_SHAPE)
  if (!hasOnly(learned, ['arrangeHint']) || typeof learned['arrangeHint'] !== 'boolean') return err(INVALID_SHAPE)

  const read: BoardTile[] = []
  for (const value of [...tiles, ...removed]) {
    const tile = readTile(v, value)
    if (!tile.ok) return tile
    const { id, size } = tile.data
    const isTooLarge = host === 'ios' && (size === 'W' || (id === 'nearby' && size !== 'S'))
    if (isTooLarge) return err({ code: 'invalid_size', tile: id })
    if (read.some(other => other.id === id)) return err({ code: 'duplicate_tile', tile: id })
    read.push(tile.data)
  }
  const missing = tileIds(v).find(id => read.every(tile => tile.id !== id))
  if (missing) return err({ code: 'missing_tile', tile: missing })
  const placed = tiles.length
  return ok({
    v,
    tiles: read.slice(0, placed),
    removed: read.slice(placed),
    learned: { arrangeHint: learned['arrangeHint'] },
  })
}

function readTile(version: 1 | 2, value: unknown): Result<BoardTile, LayoutError> {
  if (!hasOnly(value, ['id', 'size', 'title'])) return err(INVALID_SHAPE)
  const { id, size, title } = value
  if (typeof id !== 'string') return err(INVALID_SHAPE)
  if (!tileIds(version).includes(id)) return err({ code: 'unknown_tile', tile: id.slice(0, MAX_ECHOED_ID) })
  if (!isSize(size)) return err({ code: 'invalid_size', tile: id })
  if (!('title' in value)) return ok({ id, size })
  const isTitle =
    typeof title === 'string' && title !== '' && title.length <= MAX_TITLE_LENGTH && title === title.trim()
  return isTitle ? ok({ id, size, title }) : err({ code: 'invalid_title', tile: id })
}

const tileIds = (version: 1 | 2) => (version === 1 ? TILE_IDS_V1 : TILE_IDS_V2)

const isSize = (size: unknown): size is BoardTile['size'] => typeof size === 'string' && Object.hasOwn(TILE_SIZES, size)

const hasOnly = (value: unknown, keys: readonly string[]): value is Record<string, unknown> =>
  typeof value === 'object' &&
  value !== null &&
  !Array.isArray(value) &&
  Object.keys(value).every(key => keys.includes(key))

function toJson(value: unknown): string | undefined {
  try {
    return JSON.stringify(value)
  } catch {
    return undefined
  }
}
