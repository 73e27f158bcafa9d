/** A file in `measurements` exports one by default, or a list of those that share a costly beginning. */
export interface Measurement {
  /** Short, with hyphens: `npm run bench -- NAME` measures it alone. */
  name: string
  unit: string
  /** The highest value that is good enough. */
  limit: number
  /** Does what it needs by itself and leaves nothing running. */
  measure(): Promise<number>
}

/** A row of `results.json`, which holds nothing that was not measured. */
export interface Result extends Pick<Measurement, 'name' | 'unit' | 'limit'> {
  value: number
  holds: boolean
}
