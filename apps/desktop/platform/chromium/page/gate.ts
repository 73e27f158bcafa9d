/** A function as the other side of a gate can call it. */
type Offered = (...values: never[]) => unknown

type Packed = { kind: 'value'; value: unknown } | { kind: 'function' | 'promise'; id: string }
type Word =
  | { kind: 'call'; id: string; values: Packed[] }
  | { kind: 'reply'; answer: Packed }
  | { kind: 'raise'; error: unknown }
  | { kind: 'settle'; id: string; answer: Packed }
  | { kind: 'fail'; id: string; error: unknown }

export interface Gate {
  /** Calls what the other side offers under this name. Functions and promises pass as such, data as copies. */
  call(name: string, ...values: unknown[]): unknown
}

/**
 * Joins two script worlds of one page that share no object but the `door`. Each side reaches only the functions that
 * the other has handed it. The source text of this function runs in pages, so it stands on nothing around it.
 */
export function createGate(door: EventTarget, here: string, there: string, offers: Record<string, Offered>): Gate {
  const functions = new Map<string, Offered>(Object.entries(offers))
  const promises = new Map<string, { resolve: (value: unknown) => void; reject: (error: unknown) => void }>()
  let lastId = 0
  let reply: Word | null = null

  const say = (detail: Word) => door.dispatchEvent(new CustomEvent(there, { detail }))

  const pack = (value: unknown): Packed => {
    if (typeof value !== 'function' && !(value instanceof Promise)) return { kind: 'value', value }
    const id = String(++lastId)
    if (typeof value === 'function') {
      functions.set(id, value as Offered)
      return { kind: 'function', id }
    }
    value.then(
      answer => say({ kind: 'settle', id, answer: pack(answer) }),
      error => say({ kind: 'fail', id, error }),
    )
    return { kind: 'promise', id }
  }
  const unpack = (packed: Packed) => {
    if (packed.kind === 'value') return packed.value
    const { id } = packed
    if (packed.kind === 'function') return (...values: unknown[]) => call(id, ...values)
    return new Promise((resolve, reject) => promises.set(id, { resolve, reject }))
  }
  const run = ({ id, values }: Word & { kind: 'call' }) => {
    try {
      const offered = functions.get(id) as ((...values: unknown[]) => unknown) | undefined
      if (!offered) throw new Error(`Nothing is offered as "${id}"`)
      say({ kind: 'reply', answer: pack(offered(...values.map(unpack))) })
    } catch (error) {
      say({ kind: 'raise', error })
    }
  }
  const call = (id: string, ...values: unknown[]) => {
    reply = null
    say({ kind: 'call', id, values: values.map(pack) })
    // The other side answers before `say` returns. What cannot be copied arrives as nothing.
    const answer = reply as Word | null
    if (answer?.kind === 'raise') throw answer.error
    if (answer?.kind !== 'reply') throw new Error('This value cannot be passed to or from the page')
    return unpack(answer.answer)
  }

  door.addEventListener(here, event => {
    const word = (event as CustomEvent<Word | null>).detail
    if (word?.kind === 'call') run(word)
    else if (word?.kind === 'reply' || word?.kind === 'raise') reply = word
    else if (word?.kind === 'settle') promises.get(word.id)?.resolve(unpack(word.answer))
    else if (word?.kind === 'fail') promises.get(word.id)?.reject(word.error)
    if (word?.kind === 'settle' || word?.kind === 'fail') promises.delete(word.id)
  })
  return { call }
}
