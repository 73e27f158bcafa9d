/*
 * Draws a system message as a feed row, with an icon tile where other rows have an avatar. The
 * message's variant sets the badge and supplies an icon key when the item brings none, and the key
 * is then resolved to a glyph.
 */
import type { FeedItem } from '@zenqo/local-db/feed/feed-item.ts'
import { Mark } from '@zenqo/ui/icons/mark.tsx'
import { SEMANTIC_ICONS, type SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'
import { FeedRow, type FeedRowProps } from '../../pieces/feed-row.tsx'

const VARIANT_DEFAULTS = {
  welcome: { iconKey: 'stars', badge: 'Founding member' },
  feature: { iconKey: 'rocket', badge: 'Tip' },
  announcement: { iconKey: 'announcement', badge: 'Announcement' },
  maintenance: { iconKey: 'tool', badge: 'Maintenance' },
}

/**
 * 'stars' and 'ai' are missing here because the view draws them with `Mark` before it looks in
 * this map.
 */
const ICON_MAP = new Map<string, SemanticIconName>([
  ['rocket', 'status.feature'],
  ['announcement', 'status.announcement'],
  ['tool', 'status.maintenance'],
  ['mail', 'action.email'],
  ['globe', 'status.global'],
  ['puzzle', 'status.integration'],
  ['search', 'navigation.search'],
  ['check', 'status.peopleUpdated'],
])

interface SystemMessageProps extends Omit<FeedRowProps, 'leading' | 'name'> {
  item: Extract<FeedItem, { type: 'system_message' }>
}

export function SystemMessageItemView({ item, ...row }: SystemMessageProps) {
  const defaults = VARIANT_DEFAULTS[item.variant]
  // A maintenance message without a key gets 'tool' and so `status.maintenance`; a key that the
  // map lacks ends at `status.feature`.
  const iconKey = item.iconKey ?? defaults.iconKey
  const Icon =
    iconKey === 'stars' || iconKey === 'ai' ? Mark : SEMANTIC_ICONS[ICON_MAP.get(iconKey) ?? 'status.feature']
  const tile = (
    <span className="grid size-10 shrink-0 place-items-center rounded-md bg-surface-2 text-ink-2">
      <Icon aria-hidden="true" className="size-5" />
    </span>
  )
  return (
    <FeedRow
      activationLabel={`Open ${item.title}`}
      {...row}
      as="article"
      wraps
      leading={tile}
      name={item.title}
      label={defaults.badge}
      line={item.body}
    />
  )
}
