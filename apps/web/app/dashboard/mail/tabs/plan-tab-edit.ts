import { isMailAddress } from '@zenqo/contracts/fields.ts'
import {
  INBOX_SPLITS_SAVE_CONTRACT,
  type InboxSplitsSaveSchema,
  SENDER_DOMAIN,
} from '@zenqo/contracts/operations/inbox.ts'
import type { z } from 'zod'
import { type ResolvedSplit, stripTabs, tabCatalog, type TabSplit } from './split-catalog.ts'

export type TabEdit =
  | { kind: 'add'; slug: string; senderDomains?: readonly string[]; senderEmails?: readonly string[] }
  | { kind: 'move'; slug: string; direction: -1 | 1 }
  | { kind: 'remove'; slug: string }

export const validDomains = (domains: readonly string[]) =>
  domains.length > 0 && domains.every(domain => domain.length <= 253 && SENDER_DOMAIN.test(domain))

export const validAddress = (address: string) => isMailAddress(address.trim())

/** The tab to add, with its senders; null when they don't suit it. */
function withSenders(split: TabSplit, { senderDomains = [], senderEmails = [] }: TabEdit & { kind: 'add' }) {
  if (split.slug === 'team') return validDomains(senderDomains) ? { ...split, senderDomains } : null
  if (split.slug !== 'vip') return split
  const addresses = [...new Set(senderEmails.map(address => address.trim().toLowerCase()))]
  return addresses.length > 0 && addresses.every(validAddress) ? { ...split, senderEmails: addresses } : null
}

function editStrip(splits: readonly ResolvedSplit[], edit: TabEdit): TabSplit[] | null {
  const strip = stripTabs(splits)
  const index = strip.findIndex(({ slug }) => slug === edit.slug)
  if (edit.kind === 'add') {
    const target = tabCatalog(splits).find(({ slug }) => slug === edit.slug)
    const added = target && index < 0 ? withSenders(target, edit) : null
    return added && [...strip, added]
  }
  if (index < 0) return null
  const others = strip.toSpliced(index, 1)
  if (edit.kind === 'remove') return others.length > 0 ? others : null
  const place = index + edit.direction
  return place >= 0 && place < strip.length ? others.toSpliced(place, 0, strip[index]!) : null
}

/** The payload that saves all splits as one edit leaves them; null when the edit can't be made. */
export function planInboxTabEdit(
  splits: readonly ResolvedSplit[],
  edit: TabEdit,
): z.input<typeof InboxSplitsSaveSchema> | null {
  const strip = editStrip(splits, edit)
  if (!strip) return null
  const hidden = tabCatalog(splits).filter(({ slug }) => !strip.some(tab => tab.slug === slug))
  return {
    contract: INBOX_SPLITS_SAVE_CONTRACT,
    splits: [...strip, ...hidden].map(({ id, slug, name, senderDomains, senderEmails, revision }, position) => {
      const enabled = position < strip.length
      return {
        ...(id && { id }),
        slug,
        name,
        kind: 'system',
        category: slug,
        definition: null,
        enabled,
        position,
        senderDomains: enabled && slug === 'team' ? [...senderDomains] : [],
        senderEmails: enabled && slug === 'vip' ? [...senderEmails] : [],
        expectedRevision: revision,
      }
    }),
  }
}
