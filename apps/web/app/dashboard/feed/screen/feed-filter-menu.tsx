/*
 * Offers the feed filters as a radio menu behind an icon button, which carries a dot while a
 * filter other than 'all' is on. The choice lives with the caller: `filter` marks the current
 * option and `onChoose` reports a new one.
 */
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { type FeedFilter, FILTER_OPTIONS } from '../data/filters.ts'

const FilterGlyph = SEMANTIC_ICONS['action.filter']

export const FeedFilterMenu = ({
  filter,
  onChoose,
}: {
  filter: FeedFilter
  /**
   * Called from an item's click, so choosing the current filter again reports it too.
   */
  onChoose: (filter: FeedFilter) => void
}) => (
  <DropdownMenu>
    <DropdownMenuTrigger asChild>
      <IconButton aria-label="Filter feed" className="relative">
        <FilterGlyph />
        {filter !== 'all' && <span className="absolute top-1 right-1 size-1.5 rounded-full bg-brand" />}
      </IconButton>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end" className="min-w-48">
      <DropdownMenuRadioGroup value={filter}>
        {FILTER_OPTIONS.map(({ key, label }) => (
          <DropdownMenuRadioItem key={key} value={key} onClick={() => onChoose(key)}>
            {label}
          </DropdownMenuRadioItem>
        ))}
      </DropdownMenuRadioGroup>
    </DropdownMenuContent>
  </DropdownMenu>
)
