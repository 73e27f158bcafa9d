/** The side of a grid tile. Leaflet's zoom, `z` in this folder, is therefore the map's zoom plus one. */
export const GRID_PX = 256
/** Tiles overlap by this much, or the sea would show through their seams at fractional zooms. */
export const BLEED_PX = 1

export interface TileAddress {
  x: number
  y: number
  z: number
}
