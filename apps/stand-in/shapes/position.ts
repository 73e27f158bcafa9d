/** How far a reader is in a table's changes: behind the change at `index` of the transaction `number`. */
export interface Position {
  number: number
  index: number
}

/** Behind all of a transaction's changes, which can't be counted before they are made. */
export const behind = (number: number): Position => ({ number, index: Infinity })

export const positionText = ({ number, index }: Position) => `${number}_${index === Infinity ? 'inf' : index}`

export function parsePosition(text: string): Position | null {
  const [, number, index] = /^(\d+)_(\d+|inf)$/.exec(text) ?? []
  return number ? { number: Number(number), index: index === 'inf' ? Infinity : Number(index) } : null
}

export const isAfter = (a: Position, b: Position) => a.number > b.number || (a.number === b.number && a.index > b.index)
