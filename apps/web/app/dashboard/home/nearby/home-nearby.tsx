import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { settingsHref } from '../../navigation/addresses.ts'
import { Link } from '../../navigation/link.tsx'
import { homeMapHref } from '../../navigation/map-address.ts'
import { type Nearby, useNearby } from './use-nearby.ts'

const MapGlyph = SEMANTIC_ICONS['navigation.map']
const ADD_CITY = 'Add your city'
const ADD_CITY_HREF = settingsHref('profile/card', { field: 'city' })
const NO_ONE_NEARBY = 'No one nearby yet'

const nearbyLabel = (count: number) => `${count.toLocaleString('en-US')} ${count === 1 ? 'person' : 'people'} nearby`

function nearbyLine(nearby: Nearby): { label: string; href: string } | null {
  if (nearby.kind === 'loading') return null
  if (nearby.kind === 'no_city') return { label: ADD_CITY, href: ADD_CITY_HREF }
  const { origin, count } = nearby
  const near = `${origin.latitude.toFixed(4)},${origin.longitude.toFixed(4)}`
  return { label: count > 0 ? nearbyLabel(count) : NO_ONE_NEARBY, href: homeMapHref({ near }) }
}

export function HomeNearby() {
  const line = nearbyLine(useNearby())
  if (!line) return null
  return (
    <Link
      data-home-nearby=""
      href={line.href}
      className={cn(
        '-mr-2.5 flex h-8 animate-overlay-enter items-center gap-2 rounded-pill px-2.5 text-sm whitespace-nowrap text-ink-3 tabular-nums transition-colors hover:bg-surface-2 hover:text-ink-1',
        focusRing,
      )}
    >
      <MapGlyph aria-hidden="true" size={15} />
      {line.label}
    </Link>
  )
}
