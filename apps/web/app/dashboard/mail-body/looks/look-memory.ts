import type { Time } from '@zenqo/contracts/time.ts'
import { type PageStorage, readText, writeText } from '@zenqo/ui/appearance/page-storage.ts'
import { z } from 'zod'
import { MAIL_LOOKS, type MailLook, type RawMail, type Scheme } from '../mail-look.ts'

const MEMORY_KEY = 'zenqo.mail.reading.v1'
const CACHE_LIMIT = 400
const SAVE_DELAY_MS = 1000

const StoredMemory = z.object({
  looks: z.array(z.tuple([z.string(), z.enum(MAIL_LOOKS)])),
  heights: z.array(z.tuple([z.string(), z.number()])),
})

/** The heights that one document had, by frame width. */
export interface HeightMemory {
  get(width: number): number | undefined
  set(width: number, height: number): void
}

export type LookMemory = ReturnType<typeof createLookMemory>

/** Makes an entry the newest of a bounded map, and evicts the oldest. */
export function keep<Value>(map: Map<string, Value>, key: string, value: Value, limit: number): void {
  map.delete(key)
  map.set(key, value)
  if (map.size > limit) map.delete(map.keys().next().value!)
}

function hash(value: string): string {
  let first = 3735928559
  let second = 1103547991
  for (let index = 0; index < value.length; index++) {
    const unit = value.charCodeAt(index)
    first = Math.imul(first ^ unit, 2654435761)
    second = Math.imul(second ^ unit, 1597334677)
  }
  return `${first >>> 0}.${second >>> 0}.${value.length}`
}

const htmlHashes = new WeakMap<RawMail, string>()

function lookKey(raw: RawMail, scheme: Scheme): string {
  const hashes = htmlHashes.get(raw) ?? `${hash(raw.html ?? '')}:${hash(JSON.stringify(raw.contentSplit ?? null))}`
  htmlHashes.set(raw, hashes)
  return `${scheme}:${hashes}`
}

function restore(storage: PageStorage | null): z.infer<typeof StoredMemory> {
  try {
    return StoredMemory.parse(JSON.parse(readText(storage, MEMORY_KEY) ?? ''))
  } catch {
    // Only a cache: the next save replaces what can't be read.
    return { looks: [], heights: [] }
  }
}

/** Remembers looks and heights across page loads, so that a mail opened again neither flickers nor jumps. */
export function createLookMemory(storage: PageStorage | null, time: Time) {
  const stored = restore(storage)
  const looks = new Map(stored.looks)
  const heights = new Map(stored.heights)
  let isSavePending = false

  function scheduleSave() {
    if (isSavePending) return
    isSavePending = true
    time.after(SAVE_DELAY_MS, () => {
      isSavePending = false
      writeText(storage, MEMORY_KEY, JSON.stringify({ looks: [...looks], heights: [...heights] }))
    })
  }

  return {
    rememberedMailLook: (raw: RawMail, scheme: Scheme) => looks.get(lookKey(raw, scheme)),

    rememberMailLook(raw: RawMail, scheme: Scheme, look: MailLook): void {
      keep(looks, lookKey(raw, scheme), look, CACHE_LIMIT)
      scheduleSave()
    },

    mailHeightMemory(raw: RawMail, scheme: Scheme, look: MailLook, showQuoted: boolean): HeightMemory {
      const prefix = `${lookKey(raw, scheme)}:${look}:${showQuoted}:${hash(raw.text ?? '')}:`
      return {
        get: width => heights.get(prefix + width),
        set(width, height) {
          if (heights.get(prefix + width) === height) return
          keep(heights, prefix + width, height, CACHE_LIMIT)
          scheduleSave()
        },
      }
    },
  }
}
