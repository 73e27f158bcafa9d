import { GridLayer } from 'leaflet'

/** A grid that keeps its tiles when the view is set, so that it can be zoomed frame by frame without flicker. */
export class SteadyGrid extends GridLayer {
  override getEvents() {
    const events = super.getEvents!()
    delete events['viewprereset']
    return events
  }
}
