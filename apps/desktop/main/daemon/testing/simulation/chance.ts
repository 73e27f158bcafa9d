/** Chance that comes out the same for the same seed. */
export interface Chance {
  /** In [0, 1). */
  next(): number
  /** From `least` up to, but not including, `most`. */
  between(least: number, most: number): number
  pick<Item>(items: readonly Item[]): Item
}

export function createChance(seed: number): Chance {
  let state = seed + 1
  function next() {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  return {
    next,
    between: (least, most) => least + next() * (most - least),
    pick: items => items[Math.floor(next() * items.length)]!,
  }
}
