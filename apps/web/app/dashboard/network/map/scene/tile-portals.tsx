import { useEffect, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { usePrepareContacts } from '../../../rail/contact-preparation.ts'
import { useContextPanelState } from '../../../rail/context-panel.tsx'
import { MapTileView } from '../tiles/map-tile-view.tsx'
import type { Scene } from './scene.ts'

const MAX_PREPARED_CONTACTS = 60

/** Fills the markers through portals, so that their avatars see the page's portrait resolver. */
export function TilePortals({ scene }: { scene: Scene }) {
  const rendered = useSyncExternalStore(scene.renderedTiles.subscribe, scene.renderedTiles.getState)
  const closestIds = rendered.flatMap(({ tile }) => tile.closest.map(({ id }) => id))
  usePrepareContacts(closestIds.sort().slice(0, MAX_PREPARED_CONTACTS))
  const railView = useContextPanelState().state.view
  // oxlint-disable-next-line react/exhaustive-effect-dependencies -- the rail's view decides how much of the map it covers
  useEffect(() => scene.refit(), [scene, railView])
  return rendered.map(({ element, tile, lens }) =>
    createPortal(<MapTileView tile={tile} lens={lens} />, element, tile.key),
  )
}
