import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useContextPanelDispatch, useContextPanelState } from '../../../rail/context-panel.tsx'
import type { PlaceRow, PlaceView } from '../../../rail/views.ts'
import { mapTileIntents } from '../../place/map-tile-intents.ts'
import type { SceneListeners, TileSpot } from '../scene/scene.ts'
import type { MapModel } from '../view/use-map-model.ts'
import {
  isMovedList,
  MOVED_PLACE_KEY,
  movedListView,
  movedPlaceView,
  moveIdsOf,
  peoplePlaceView,
} from './place-views.ts'
import { useStickyPreviewPanel } from './use-sticky-preview-panel.ts'

/** New tiles appear under a resting pointer after a change of lens; they must not open a preview. */
const LENS_SETTLE_MS = 600

/** How the map talks to the rail, and which moves the rail and the pointer single out. */
export function useMapPanels(model: MapModel) {
  const { lens, byId, periodMoves, movesById, period, now, moves } = model
  const panel = useContextPanelDispatch()
  const { anchor, view: railView } = useContextPanelState().state
  const sticky = useStickyPreviewPanel({ scope: 'map' })
  const [hoveredSpot, setHoveredSpot] = useState<TileSpot | null>(null)
  // Tied to the view that holds the row: a row that goes from under the pointer gets no leave event.
  const [rowHover, setRowHover] = useState<{ moveId: string; view: unknown } | null>(null)
  const onRowHover = useCallback(
    (row: PlaceRow | null) => setRowHover(row?.moveId ? { moveId: row.moveId, view: panel.getVisibleView() } : null),
    [panel],
  )
  const lensChangedAt = useRef(-Infinity)

  const viewOf = (spot: TileSpot) =>
    lens === 'moved' ? movedPlaceView(spot, model, onRowHover) : peoplePlaceView(spot, model)
  const intentsFor = (spot?: TileSpot) =>
    mapTileIntents<() => PlaceView>({
      show: sticky.show,
      leave: sticky.leave,
      pin: (key, view) => sticky.pin(key, view()),
      canPreview: () => performance.now() - lensChangedAt.current > LENS_SETTLE_MS,
      highlight: () => setHoveredSpot(lens === 'moved' ? (spot ?? null) : null),
      unhighlight: key => setHoveredSpot(current => (current?.tile.key === key ? null : current)),
    })
  const listeners: Omit<SceneListeners, 'onCamera'> = {
    onTileEnter: spot => intentsFor(spot).enter(spot.tile.key, () => viewOf(spot)),
    onTileLeave: key => intentsFor().leave(key),
    onPin: spot => intentsFor().click(spot.tile.key, () => viewOf(spot)),
    onEmptyTap: sticky.close,
  }

  const movedList = useMemo(
    () => movedListView({ byId, periodMoves, period, now, moves }, onRowHover),
    [byId, periodMoves, period, now, moves, onRowHover],
  )
  const movedOpen = isMovedList(railView)
  useEffect(() => {
    if (lens === 'moved' && movedOpen && railView !== movedList) panel.select(movedList)
  }, [lens, movedOpen, railView, movedList, panel])

  function pickedIds(): string[] {
    if (lens !== 'moved') return []
    if (rowHover?.view === railView) return [rowHover.moveId]
    return moveIdsOf(hoveredSpot ? viewOf(hoveredSpot) : railView, movesById)
  }
  // By value, so that the lines are drawn again only when the choice changes.
  const pickedKey = pickedIds().join()
  const picked = useMemo(() => new Set(pickedKey ? pickedKey.split(',') : []), [pickedKey])

  /**
   * Closes the place that the rail shows. A person who was opened from it, or whom its preview covers, is shown
   * instead: the user may have begun a note there.
   */
  function closePlace() {
    const other = [railView, anchor?.view].find(view => view && view.type !== 'place')
    if (other) panel.select(other)
    else sticky.close()
  }

  return {
    listeners,
    picked,
    pinnedKey: sticky.pinnedKey,
    movedOpen,
    openMoved: () => sticky.pin(MOVED_PLACE_KEY, movedList),
    onFilterChange() {
      // A place would go on listing the people of the last filter, so it closes. The list of moves is updated.
      if (!isMovedList(anchor?.view ?? null)) closePlace()
    },
    onLensChange() {
      lensChangedAt.current = performance.now()
      setHoveredSpot(null)
      closePlace()
    },
  }
}
