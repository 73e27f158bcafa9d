/* oxlint-disable unicorn/consistent-function-scoping -- the source text of one function runs in pages */
type Tagged =
  | { $: 'undefined' }
  | { $: 'number' | 'date' | 'bytes' | 'buffer'; text: string }
  | { $: 'object'; entries: [string, unknown][] }

export interface Wire {
  pack(value: unknown): string
  unpack(text: string): unknown
}

/**
 * Turns what the host and its pages tell each other into text and back: plain data, bytes, dates and `undefined`.
 * Anything else is refused. The source text of this function runs in pages too, so it stands on nothing around it.
 */
export function createWire(base64: { encode(bytes: Uint8Array): string; decode(text: string): Uint8Array }): Wire {
  const tag = (tagged: Tagged) => tagged
  const isPlain = (value: object) => {
    const prototype: unknown = Object.getPrototypeOf(value)
    return prototype === null || Object.getPrototypeOf(prototype) === null
  }
  const toPlain = (value: unknown): unknown => {
    if (value === undefined) return tag({ $: 'undefined' })
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value
    if (typeof value === 'number') return Number.isFinite(value) ? value : tag({ $: 'number', text: String(value) })
    if (Array.isArray(value)) return value.map(toPlain)
    if (value instanceof Uint8Array) return tag({ $: 'bytes', text: base64.encode(value) })
    if (value instanceof ArrayBuffer) return tag({ $: 'buffer', text: base64.encode(new Uint8Array(value)) })
    if (value instanceof Date) return tag({ $: 'date', text: value.toISOString() })
    if (typeof value !== 'object' || !isPlain(value)) {
      throw new TypeError(`A message cannot carry ${Object.prototype.toString.call(value)}`)
    }
    const entries = Object.entries(value).map(([key, item]): [string, unknown] => [key, toPlain(item)])
    return '$' in value ? tag({ $: 'object', entries }) : Object.fromEntries(entries)
  }
  const fromEntries = (entries: [string, unknown][]) =>
    Object.fromEntries(entries.map(([key, item]) => [key, fromPlain(item)]))
  const fromPlain = (value: unknown): unknown => {
    if (typeof value !== 'object' || value === null) return value
    if (Array.isArray(value)) return value.map(fromPlain)
    if (!('$' in value)) return fromEntries(Object.entries(value))
    const tagged = value as Tagged
    if (tagged.$ === 'undefined') return undefined
    if (tagged.$ === 'object') return fromEntries(tagged.entries)
    if (tagged.$ === 'number') return Number(tagged.text)
    if (tagged.$ === 'date') return new Date(tagged.text)
    const bytes = base64.decode(tagged.text)
    return tagged.$ === 'bytes' ? bytes : bytes.slice().buffer
  }
  return {
    pack: value => JSON.stringify(toPlain(value)),
    unpack: text => fromPlain(JSON.parse(text)),
  }
}
