import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { openCommandPalette } from '../shell-signals/signals.ts'

const SearchGlyph = SEMANTIC_ICONS['navigation.search']
const COPY = { name: 'Search anything', tooltip: 'Search anything (⌘K)' }

/** Opens the search over everything, from the head of a page. */
export const HeaderSearchTrigger = () => (
  <IconButton aria-label={COPY.name} title={COPY.tooltip} onClick={() => openCommandPalette()}>
    <SearchGlyph />
  </IconButton>
)
