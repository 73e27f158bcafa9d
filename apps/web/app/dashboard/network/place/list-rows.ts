/*
 * Copies rows into a plain array through length and at() alone.
 */
import type { PlaceRow, PlaceRows } from '../../rail/views.ts'

export const listRows = (rows: PlaceRows): PlaceRow[] =>
  Array.from({ length: rows.length }, (_, index) => rows.at(index)!)
