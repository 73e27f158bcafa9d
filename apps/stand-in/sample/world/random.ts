/** Chance that comes out the same every time. */
export interface Random {
  /** From 0 up to, but not including, 1. */
  next(): number
  /** From `least` to `most`, both included. */
  integer(least: number, most: number): number
  chance(probability: number): boolean
  pick<Item>(items: readonly Item[]): Item
  /** Up to `count` different items, in random order. */
  some<Item>(items: readonly Item[], count: number): Item[]
  uuid(): string
  /** A UUID of version 7, which sorts by its time. */
  uuidAt(time: number): string
  hex(length: number): string
}

/** By byte. Far quicker than to have a large number written in another base. */
const HEX = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'))

/** Each seed gives its own series, so that one part of the data can change without changing the rest. */
export function createRandom(seed: string): Random {
  let state = hash(seed)

  const random: Random = {
    next() {
      state = (state + 0x6d2b79f5) | 0
      let mixed = Math.imul(state ^ (state >>> 15), state | 1)
      mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
      return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
    },
    integer: (least, most) => least + Math.floor(random.next() * (most - least + 1)),
    chance: probability => random.next() < probability,
    pick(items) {
      const item = items[random.integer(0, items.length - 1)]
      if (item === undefined) throw new Error('Nothing to pick from')
      return item
    },
    some(items, count) {
      const left = [...items]
      return Array.from({ length: Math.min(count, left.length) }, () => {
        const [item] = left.splice(random.integer(0, left.length - 1), 1)
        return item!
      })
    },
    uuid: () => uuid(random.hex(12), '4', random),
    uuidAt: time => uuid(Math.floor(time).toString(16).padStart(12, '0'), '7', random),
    hex(length) {
      let digits = ''
      while (digits.length < length) {
        const bits = random.next() * 2 ** 32
        digits += HEX[bits >>> 24]! + HEX[(bits >>> 16) & 255]! + HEX[(bits >>> 8) & 255]! + HEX[bits & 255]!
      }
      return digits.slice(0, length)
    },
  }
  return random
}

function uuid(start: string, version: string, random: Random) {
  return [
    start.slice(0, 8),
    start.slice(8),
    version + random.hex(3),
    random.pick(['8', '9', 'a', 'b']) + random.hex(3),
    random.hex(12),
  ].join('-')
}

function hash(text: string) {
  let value = 0x811c9dc5
  for (const character of text) value = Math.imul(value ^ character.codePointAt(0)!, 0x01000193)
  return value
}
