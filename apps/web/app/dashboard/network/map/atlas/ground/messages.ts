/*
 * What the page and the painting workers send each other: paint and cancel requests one way,
 * images and labels the other, with tiles matched by id.
 */
import type { TileAddress } from '../grid.ts'
import type { Palette } from '../palettes.ts'
import type { PlaceLabel } from './place-labels.ts'

export interface PaintRequest {
  kind: 'paint'
  id: number
  address: TileAddress
  palette: Palette
}

export type TileRequest = PaintRequest | { kind: 'cancel'; id: number }
export type GroundRequest = TileRequest | { kind: 'free-memory' }

export interface TileReply {
  kind: 'tile'
  id: number
  image: ImageBitmap
}

export type GroundReply = TileReply | { kind: 'labels'; labels: PlaceLabel[] }
