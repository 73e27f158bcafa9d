/*
 * Draws the content of a feed event, either as a full row with an avatar or as a compact group
 * member. System messages branch off to a view of their own in the full layout. For other events
 * the kind from `present` picks the label, and both layouts share `SignalLine`, so a change reads
 * the same alone and inside a group.
 */
import type { FeedItem } from '@zenqo/local-db/feed/feed-item.ts'
import { CompanyAvatar } from '@zenqo/ui/people/company-avatar.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { FeedRow, type FeedRowProps } from '../../pieces/feed-row.tsx'
import { signalDescriptor } from '../signal-registry.tsx'
import { BioText } from '../text/bio-text.tsx'
import { ChangeText } from '../text/change-text.tsx'
import { isCompanySignal, present, type SignalItem } from '../text/describe.ts'
import { SystemMessageItemView } from './system-message.tsx'

/**
 * `leading` and `name` are left out because the rows derive them from the item.
 */
type BodyProps<Item> = { item: Item } & Omit<FeedRowProps, 'leading' | 'name'>

export const FeedItemBody = ({ item, ...row }: BodyProps<FeedItem>) =>
  item.type === 'system_message' ? (
    <SystemMessageItemView item={item} {...row} />
  ) : (
    <FeedSignalRow item={item} {...row} />
  )

function FeedSignalRow({ item, ...row }: BodyProps<SignalItem>) {
  const { kind, name } = present(item)
  const avatar = isCompanySignal(item) ? (
    <CompanyAvatar alt={name} seed={item.companyId} src={item.companyLogoUrl} />
  ) : (
    <PersonAvatar name={name} seed={item.contactId} src={item.contactPhotoUrl} />
  )
  const { label } = signalDescriptor(kind)
  // The spread comes after `activationLabel`, so a group can pass its own, and before the other
  // props, which therefore win over the caller's.
  return (
    <FeedRow
      activationLabel={`Open ${name}, ${label}`}
      {...row}
      as="article"
      wraps
      leading={avatar}
      name={name}
      label={label}
      line={<SignalLine item={item} />}
    />
  )
}

/** A member of an expanded group. */
export function CompactFeedSignalRow({ item }: { item: FeedItem }) {
  // This check narrows the item to the signal type that `SignalLine` takes.
  if (item.type === 'system_message') return null
  const { Icon, label } = signalDescriptor(present(item).kind)
  return (
    <div className="flex gap-2.5 py-2">
      <span className="mt-1 grid size-6 shrink-0 place-items-center rounded-full bg-surface-2 text-ink-3">
        <Icon aria-hidden="true" size={14} />
      </span>
      <div className="type-secondary min-w-0 flex-1">
        <p className="type-eyebrow text-ink-4">{label}</p>
        <SignalLine item={item} />
      </div>
    </div>
  )
}

function SignalLine({ item }: { item: SignalItem }) {
  if (item.type === 'bio_change') return <BioText id={item.id} bio={item.currentBio} />
  // A diff takes precedence, and the plain line serves when there is none.
  const { kind, diff, line } = present(item)
  return diff ? <ChangeText kind={kind} diff={diff} /> : <span className="wrap-anywhere text-ink-2">{line}</span>
}
