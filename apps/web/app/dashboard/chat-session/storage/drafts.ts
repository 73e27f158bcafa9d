/*
 * Keeps unsent chat texts in one JSON record per owner, mapping each conversation to its text and
 * save time. A change reads the whole record into a map, alters it and writes it back, while a
 * plain read never writes. Entries that fail the schema are dropped on reading, so the next write
 * removes them from storage too.
 */
import { freeObject } from '@zenqo/contracts/fields.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import { tryStorage, type KeyValueStore } from './key-value-store.ts'

const KEY = 'zenqo.chat.drafts.v1'
const NEW_CHAT = 'new'
const MAX_DRAFTS = 50
const MAX_LENGTH = 20_000

const draftSchema = z.object({ text: z.string(), at: z.number() })
type Drafts = Map<string, z.infer<typeof draftSchema>>

const keyOf = (owner: string) => `${KEY}.${owner}`
/**
 * A chat without an id yet shares one slot per owner.
 */
const idOf = (conversationId: string | null) => conversationId ?? NEW_CHAT

export function readChatDraft(owner: string, conversationId: string | null, store: KeyValueStore | null): string {
  return readAll(store, owner).get(idOf(conversationId))?.text ?? ''
}

/** Blank text deletes the draft. A write that the storage refuses is dropped: the composer still holds the text. */
export function saveChatDraft(
  owner: string,
  conversationId: string | null,
  text: string,
  store: KeyValueStore | null,
  at: number,
): void {
  if (!text.trim()) return clearChatDraft(owner, conversationId, store)
  writeAll(store, owner, readAll(store, owner).set(idOf(conversationId), { text: text.slice(0, MAX_LENGTH), at }))
}

export function clearChatDraft(owner: string, conversationId: string | null, store: KeyValueStore | null): void {
  const drafts = readAll(store, owner)
  // Writes only if a draft was there, so clearing a missing one leaves the storage untouched.
  if (drafts.delete(idOf(conversationId))) writeAll(store, owner, drafts)
}

function readAll(store: KeyValueStore | null, owner: string): Drafts {
  const text = tryStorage(store, storage => storage.getItem(keyOf(owner))) ?? null
  const drafts: Drafts = new Map()
  for (const [id, value] of Object.entries(parseJsonAs(freeObject, text) ?? {})) {
    // Entries are checked one by one, so a bad one doesn't cost the others.
    const draft = draftSchema.safeParse(value).data
    if (draft) drafts.set(id, draft)
  }
  return drafts
}

function writeAll(store: KeyValueStore | null, owner: string, drafts: Drafts): void {
  // Newest first, so the cut drops the oldest: with times 0 to 50, time 0 goes.
  const latest = [...drafts].toSorted(([, a], [, b]) => b.at - a.at).slice(0, MAX_DRAFTS)
  tryStorage(store, storage => {
    if (latest.length === 0) storage.removeItem(keyOf(owner))
    else storage.setItem(keyOf(owner), JSON.stringify(Object.fromEntries(latest)))
  })
}
