/*
 * Checks what the rail still shows after a filter change, by running the real panel hooks inside
 * their providers. A small component hands the hook results out to the test, which opens views
 * through the dispatch and then calls onFilterChange.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test } from 'vitest'
import { LocalRouterProvider } from '../../../navigation/router-provider.tsx'
import {
  ContextPanelProvider,
  type ContextPanelDispatch,
  useContextPanelDispatch,
} from '../../../rail/context-panel.tsx'
import type { ContextPanelView, PlaceView } from '../../../rail/views.ts'
import type { MapModel } from '../view/use-map-model.ts'
import { useMapPanels } from './use-map-panels.ts'

/**
 * With the people lens and no moves, no list of moves is involved, so a filter change takes the
 * path that closes a place.
 */
const MODEL = {
  lens: 'people',
  byId: new Map(),
  movesById: new Map(),
  periodMoves: [],
  moves: {},
} as unknown as MapModel
const PLACE = { type: 'place', placeKey: 'London', rows: {} } as unknown as PlaceView
const PERSON: ContextPanelView = { type: 'profile', email: '', contactId: 'ann', source: 'map' }

test.each<[string, (panel: ContextPanelDispatch) => void, ContextPanelView | null]>([
  ['closes a place', panel => panel.select(PLACE), null],
  ['leaves a person who was opened in one', panel => [panel.select(PLACE), panel.drillDown(PERSON)], PERSON],
  [
    'leaves a person under the preview of one',
    panel => [panel.select(PERSON), panel.preview(PLACE, 'map:London', { sticky: true })],
    PERSON,
  ],
])('another filter %s', async (_, open, left) => {
  let panel: ContextPanelDispatch
  let panels: ReturnType<typeof useMapPanels>
  function Map() {
    panel = useContextPanelDispatch()
    panels = useMapPanels(MODEL)
    return null
  }
  render(
    <LocalRouterProvider>
      <ContextPanelProvider>
        <Map />
      </ContextPanelProvider>
    </LocalRouterProvider>,
  )
  await expect.poll(() => panels).toBeDefined()
  open(panel!)
  // Lets React render the opened view first, because onFilterChange reads the rail state captured
  // by the last render.
  await new Promise(resolve => setTimeout(resolve))
  panels!.onFilterChange()
  // Compares by identity, so the person has to be the very view that was opened.
  expect(panel!.getVisibleView()).toBe(left)
})
