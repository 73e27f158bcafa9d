import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useEffect, useState } from 'react'
import { homeHref } from '../navigation/conversation-address.ts'
import { isHomeMapOpen, withHomeMap } from '../navigation/map-address.ts'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { useLocalRouter, useSearchParams } from '../navigation/router.ts'
import { HomeBackPill } from '../pieces/home-back-pill.tsx'
import { HeaderSearchTrigger } from '../pieces/header-search-trigger.tsx'
import { useMapContacts } from './map/data/use-map-contacts.ts'
import { GLASS } from './map/hud/map-bar.tsx'
import { NetworkMap } from './map/network-map.tsx'
import { initialMapView, lensParam, type MapViewState, nearParam } from './map/view/view-state.ts'

/** The network on a world map, covering the home screen. */
export function HomeMap({ onBack }: { onBack: () => void }) {
  const params = useSearchParams()
  const [viewState, setViewState] = useState(() => initialMapView(params))
  const contacts = useMapContacts()
  useViewInAddress(viewState)
  usePrimaryViewReady(true)
  return (
    <section ref={markAsShown} aria-label="Map" className="relative h-full overflow-hidden">
      <NetworkMap contacts={contacts} viewState={viewState} onViewStateChange={setViewState} />
      <header className="zenqo-desktop-top-chrome pointer-events-none absolute top-0 right-(--context-overlay-inset,0px) left-0 flex h-13 items-center justify-between px-3">
        <HomeBackPill variant="overMap" className="pointer-events-auto" onBack={onBack} />
        <div className={cn('pointer-events-auto flex overflow-hidden rounded-pill', GLASS)}>
          <HeaderSearchTrigger />
        </div>
      </header>
    </section>
  )
}

/** The frame styles itself by this attribute. Set by a ref, which is also cleaned up while the page is kept hidden. */
function markAsShown(root: HTMLElement) {
  root.dataset['homeMap'] = 'true'
  return () => void delete root.dataset['homeMap']
}

/** The address is read once, and from then on follows the view. */
function useViewInAddress(view: MapViewState) {
  const { replace } = useLocalRouter()
  const params = useSearchParams()
  const [near, lens] = [nearParam(view), lensParam(view)]
  useEffect(() => {
    const next = withHomeMap(params, { near, lens })
    // On the way out the address has lost the map already, and writing would reopen it.
    if (isHomeMapOpen(params) && next.toString() !== params.toString()) replace(homeHref(next))
  }, [params, near, lens, replace])
}
