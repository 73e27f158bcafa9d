/** A message: plain data as text, and its bytes beside it. */
export interface Packed {
  text: string
  blobs: Uint8Array[]
  /** Of all of it, roughly in bytes. */
  size: number
}

export interface Wire {
  /** Takes plain data, bytes, dates and `undefined`, and refuses anything else. */
  pack(value: unknown): Packed
  unpack(packed: Packed): unknown
  toText(packed: Packed): string
  fromText(text: string): Packed
  /** The same for long messages: its bytes need no other form. */
  toBytes(packed: Packed): Uint8Array<ArrayBuffer>
  fromBytes(bytes: Uint8Array): Packed
}

type Tagged =
  | { $: 'undefined' }
  | { $: 'number'; text: string }
  | { $: 'date'; text: string }
  | { $: 'bytes' | 'buffer'; blob: number }
  | { $: 'object'; entries: [string, unknown][] }

/**
 * How the host and its pages serialise their messages. The source text of this function runs in pages too,
 * so it stands on nothing around it.
 */
export function createWire(base64: { encode(bytes: Uint8Array): string; decode(text: string): Uint8Array }): Wire {
  const tag = (tagged: Tagged) => tagged
  const isPlain = (value: object) => {
    const prototype: unknown = Object.getPrototypeOf(value)
    return prototype === null || Object.getPrototypeOf(prototype) === null
  }
  const toPlain = (value: unknown, blobs: Uint8Array[]): unknown => {
    if (value === undefined) return tag({ $: 'undefined' })
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value
    if (typeof value === 'number') return Number.isFinite(value) ? value : tag({ $: 'number', text: String(value) })
    if (Array.isArray(value)) return value.map(item => toPlain(item, blobs))
    if (value instanceof Uint8Array) return tag({ $: 'bytes', blob: blobs.push(value) - 1 })
    if (value instanceof ArrayBuffer) return tag({ $: 'buffer', blob: blobs.push(new Uint8Array(value)) - 1 })
    if (value instanceof Date) return tag({ $: 'date', text: value.toISOString() })
    if (typeof value !== 'object' || !isPlain(value)) {
      throw new TypeError(`A message cannot carry ${Object.prototype.toString.call(value)}`)
    }
    const entries = Object.entries(value).map(([key, item]): [string, unknown] => [key, toPlain(item, blobs)])
    return '$' in value ? tag({ $: 'object', entries }) : Object.fromEntries(entries)
  }
  const fromEntries = (entries: [string, unknown][], blobs: Uint8Array[]) =>
    Object.fromEntries(entries.map(([key, item]) => [key, fromPlain(item, blobs)]))
  const fromPlain = (value: unknown, blobs: Uint8Array[]): unknown => {
    if (typeof value !== 'object' || value === null) return value
    if (Array.isArray(value)) return value.map(item => fromPlain(item, blobs))
    if (!('$' in value)) return fromEntries(Object.entries(value), blobs)
    const tagged = value as Tagged
    if (tagged.$ === 'undefined') return undefined
    if (tagged.$ === 'object') return fromEntries(tagged.entries, blobs)
    if (tagged.$ === 'number') return Number(tagged.text)
    if (tagged.$ === 'date') return new Date(tagged.text)
    const bytes = blobs[tagged.blob]!
    return tagged.$ === 'bytes' ? bytes : bytes.slice().buffer
  }
  const measure = (text: string, blobs: Uint8Array[]): Packed => ({
    text,
    blobs,
    size: blobs.reduce((size, blob) => size + blob.length, text.length),
  })

  return {
    pack(value) {
      const blobs: Uint8Array[] = []
      return measure(JSON.stringify(toPlain(value, blobs)), blobs)
    },
    unpack: ({ text, blobs }) => fromPlain(JSON.parse(text), blobs),
    // Neither JSON nor base64 has a line break of its own.
    toText: ({ text, blobs }) => [text, ...blobs.map(base64.encode)].join('\n'),
    fromText(lines) {
      const [text = '', ...blobs] = lines.split('\n')
      return measure(text, blobs.map(base64.decode))
    },
    toBytes({ text, blobs }) {
      const parts = [new TextEncoder().encode(text), ...blobs]
      const head = new TextEncoder().encode(`${JSON.stringify(parts.map(part => part.length))}\n`)
      const bytes = new Uint8Array(parts.reduce((size, part) => size + part.length, head.length))
      let end = 0
      for (const part of [head, ...parts]) {
        bytes.set(part, end)
        end += part.length
      }
      return bytes
    },
    fromBytes(bytes) {
      const headLength = bytes.indexOf(10) + 1
      const sizes: number[] = JSON.parse(new TextDecoder().decode(bytes.subarray(0, headLength)))
      let end = headLength
      // Each part gets memory of its own: a view would keep the whole message, and take it along wherever it goes.
      const [text, ...blobs] = sizes.map(size => bytes.slice(end, (end += size)))
      return measure(new TextDecoder().decode(text), blobs)
    },
  }
}
