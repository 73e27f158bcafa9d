/*
 * Explains an empty or broken map with a single notice, chosen by precedence: a map failure first,
 * then the state of the contacts, then an empty group. Each check returns early, so their order
 * decides what the user sees when several apply. Failures and contact states use the centered
 * `Card`; an empty group gets a small pill near the top.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ReactNode } from 'react'
import { LOAD_FAILED_COPY } from '../../directory/load-failed-copy.ts'
import type { MapFailure } from '../mapkit/loader.ts'
import { GLASS } from './map-bar.tsx'

const FAILURE_COPY: Record<MapFailure, string> = {
  unavailable: 'Apple Maps could not load. Check your connection and try again.',
  unauthorized: 'Apple Maps rejected this session. Try again in a moment.',
  'over-quota': 'Apple Maps is over its daily limit. The map returns tomorrow.',
}
const NO_CONTACTS = { title: 'Your world is loading', body: 'People appear here as their locations resolve.' }
/**
 * Lets the pointer through to the map, so a button inside has to turn pointer events on again.
 */
const VISIBLE_AREA =
  'pointer-events-none absolute right-(--context-overlay-inset,0px) left-0 grid place-items-center px-6'

export interface MapNoticeProps {
  failure: MapFailure | null
  onRetry: () => void
  contacts: { items: readonly unknown[]; isLoading: boolean; error: Error | null }
  /** The chosen group, when none of its people pass the filters. */
  emptyGroupName: string | null
}

/** At most one reason why the map shows nobody. */
export function MapNotice({ failure, onRetry, contacts, emptyGroupName }: MapNoticeProps) {
  // A spent quota gets no button, because the loader's `retryMapKit` ignores a retry in that
  // state.
  if (failure) {
    return (
      <Card role="alert" title="Map unavailable" body={FAILURE_COPY[failure]}>
        {failure !== 'over-quota' && (
          <Button variant="secondary" className="pointer-events-auto mt-3" onClick={onRetry}>
            Try again
          </Button>
        )}
      </Card>
    )
  }
  // A loading error matters just while there is nobody to show; with contacts at hand the map
  // stays uncovered.
  if (contacts.items.length === 0) {
    if (contacts.error) return <Card role="alert" {...LOAD_FAILED_COPY} />
    // Shows nothing during the first load, so that the empty-state card doesn't flash before the
    // contacts arrive.
    return contacts.isLoading ? null : <Card role="status" {...NO_CONTACTS} />
  }
  if (emptyGroupName === null) return null
  return (
    <div className={cn(VISIBLE_AREA, 'top-16')}>
      <p role="status" className={cn('type-secondary rounded-pill px-4 py-2 text-ink-2', GLASS)}>
        No one in {emptyGroupName} has a location yet.
      </p>
    </div>
  )
}

const Card = ({ role, title, body, children }: { role: string; title: string; body: string; children?: ReactNode }) => (
  <div className={cn(VISIBLE_AREA, 'inset-y-0')}>
    <div
      role={role}
      className={cn('flex max-w-sm flex-col items-center gap-1 rounded-xl px-7 py-6 text-center', GLASS)}
    >
      <h2 className="type-title-3">{title}</h2>
      <p className="type-secondary text-ink-3">{body}</p>
      {children}
    </div>
  </div>
)
