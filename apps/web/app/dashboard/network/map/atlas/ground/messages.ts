import type { TileAddress } from '../grid.ts'
import type { Palette } from '../palettes.ts'
import type { PlaceLabel } from './place-labels.ts'

export interface PaintRequest {
  kind: 'paint'
  id: number
  address: TileAddress
  palette: Palette
}

export type GroundRequest = PaintRequest | { kind: 'cancel'; id: number }

export type GroundReply = { kind: 'tile'; id: number; image: ImageBitmap } | { kind: 'labels'; labels: PlaceLabel[] }
