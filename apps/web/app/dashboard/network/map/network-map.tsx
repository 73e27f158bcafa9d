/*
 * Puts the network map together: contacts and view state go into one model, which feeds both the
 * rail panels and the drawn scene. The hooks run in the order of their data, since the scene needs
 * the opening camera from useMapCamera and the picked moves from the panels. Lens, filters and
 * camera belong to the parent, so a change from the HUD or the scene goes up through
 * onViewStateChange and comes back as a new viewState.
 */
import { useDeviceAppearance } from '@zenqo/ui/appearance/device-appearance-provider.tsx'
import { useTheme } from '@zenqo/ui/appearance/theme-provider.tsx'
import { useRef } from 'react'
import { useShownAt } from '../../lists/stable-timestamp.ts'
import type { useMapContacts } from './data/use-map-contacts.ts'
import { useSelfLocation } from './data/use-self-location.ts'
import { LensHud } from './hud/lens-hud.tsx'
import { MapNotice } from './hud/map-notice.tsx'
import { useMapPanels } from './panels/use-map-panels.ts'
import { HeatTooltip } from './scene/heat-tooltip.tsx'
import './scene/markers.css'
import { TilePortals } from './scene/tile-portals.tsx'
import { useScene } from './scene/use-scene.ts'
import type { Camera } from './view/camera.ts'
import type { Lens } from './view/lens.ts'
import { useMapCamera } from './view/use-map-camera.ts'
import { useMapModel } from './view/use-map-model.ts'
import type { MapViewState } from './view/view-state.ts'

export interface NetworkMapProps {
  contacts: ReturnType<typeof useMapContacts>
  viewState: MapViewState
  onViewStateChange: (change: (view: MapViewState) => MapViewState) => void
}

export function NetworkMap({ contacts, viewState, onViewStateChange }: NetworkMapProps) {
  const { lens, near, period, selectedListId } = viewState
  const container = useRef<HTMLDivElement>(null)
  // Anything but a resolved 'light' draws the dark map, including a theme that has no value yet.
  const isDark = useTheme().resolvedTheme !== 'light'
  // Either flag on its own is enough to reduce motion in the scene.
  const { reduceMotion, systemReduceMotion } = useDeviceAppearance()
  const { location: self, loading: isSelfLoading } = useSelfLocation()
  const model = useMapModel(contacts.items, viewState, useShownAt())
  const panels = useMapPanels(model)
  const { opening, remember } = useMapCamera({
    linked: viewState.camera,
    self,
    isSelfLoading,
    contacts: contacts.items,
    isLoading: contacts.isLoading,
  })

  // The updater form merges the fields into the latest view, so a camera change and a filter
  // change in quick succession don't overwrite each other.
  const change = (fields: Partial<MapViewState>) => onViewStateChange(view => ({ ...view, ...fields }))
  function onCamera(camera: Camera) {
    remember(camera)
    change({ camera })
  }
  function changeLens(next: Lens) {
    // Choosing the current lens again must not reach onLensChange, which would close the open
    // place and hold back previews for a moment.
    if (next === lens) return
    panels.onLensChange()
    change({ lens: next })
  }

  // Every filter control goes through here, so the rail can drop a place that lists the people of
  // the old filter before the new one applies.
  function filter(fields: Partial<Pick<MapViewState, 'selectedListId' | 'near' | 'period'>>) {
    panels.onFilterChange()
    change(fields)
  }

  const { lensData, pairs } = model
  const { picked, pinnedKey } = panels
  // The portals and the tooltip below need a scene, so they render only once there is one; a
  // failure goes to MapNotice with its retry.
  const { scene, failure, retry } = useScene(
    container,
    opening,
    { lensData, pairs, picked, pinnedKey, self, isDark, isMotionReduced: reduceMotion || systemReduceMotion },
    { ...panels.listeners, onCamera },
  )

  return (
    <div className="zenqo-map absolute inset-0">
      <div ref={container} role="region" aria-label="Network map" className="absolute inset-0" />
      {scene && <TilePortals scene={scene} />}
      {scene && lens === 'heat' && <HeatTooltip scene={scene} container={container} />}
      <MapNotice
        failure={failure}
        onRetry={retry}
        contacts={contacts}
        emptyGroupName={model.filtered.length === 0 ? model.groupName : null}
      />
      <LensHud
        lens={lens}
        onLensChange={changeLens}
        lists={model.lists}
        listCounts={model.listCounts}
        selectedListId={selectedListId}
        onSelectList={id => filter({ selectedListId: id })}
        period={period}
        onPeriodChange={days => filter({ period: days })}
        movedCount={model.moves.status === 'ready' ? model.periodMoves.length : null}
        movedOpen={panels.movedOpen}
        onOpenMoved={panels.openMoved}
        nearCount={near && model.filtered.length}
        onClearNear={() => filter({ near: null })}
      />
    </div>
  )
}
