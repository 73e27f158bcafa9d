import { GridLayer, type GridLayerOptions } from 'leaflet'

/** A grid that keeps its tiles when the view is set, so that it can be zoomed frame by frame without flicker. */
export class SteadyGrid extends GridLayer {
  override getEvents() {
    const events = super.getEvents!()
    delete events['viewprereset']
    const updateTiles = events['moveend']!
    events['moveend'] = event => {
      updateTiles.call(this, event)
      // Leaflet stops fading in a tile that leaves the view, and resumes only when another tile loads. A tile that
      // came back would stay transparent until then. Setting the opacity resumes the fade.
      this.setOpacity((this.options as GridLayerOptions).opacity ?? 1)
    }
    return events
  }
}
