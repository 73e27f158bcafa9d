import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { VirtualList } from '@zenqo/ui/lists/virtual-list.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { FeedRow } from '../../pieces/feed-row.tsx'
import { GlyphTile } from '../../pieces/glyph-tile.tsx'
import { mainNavigation } from '../sidebar/main-navigation.ts'
import { NavLink } from '../sidebar/nav-link.tsx'

const TEXT = 'The quick brown fox jumps over the lazy dog, 0123456789'

const renderRow = () => (
  <FeedRow
    leading={<GlyphTile icon={SEMANTIC_ICONS['status.calendar']} />}
    name={TEXT}
    line={TEXT}
    trailing={<Time iso={0} mode="message" />}
  />
)

/** What most screens are made of, with nobody's data in it. */
export const SampleScreen = () => (
  <>
    {mainNavigation.map(item => (
      <NavLink key={item.href} item={item} collapsed />
    ))}
    <h1 className="type-display">{TEXT}</h1>
    <h2 className="section-label">{TEXT}</h2>
    <VirtualList ariaLabel={TEXT} count={4} estimatedHeight={64} renderItem={renderRow} className="h-64" />
  </>
)
