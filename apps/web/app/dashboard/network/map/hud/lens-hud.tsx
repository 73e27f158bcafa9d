/*
 * Stacks the map's controls: a nearby bar while a near filter is set, a legend or period bar for
 * the lenses that need one, and the lens switch with the group picker. It holds no state; values
 * come in as props and clicks leave through the callbacks. The wrapper ignores the pointer so that
 * the map between the bars can still be dragged, and each `MapBar` takes it back for itself.
 */
import { ActionPill, ActionPillRow } from '@zenqo/ui/buttons/action-pill.tsx'
import { NEARBY_RADIUS_KM } from '../../nearby-radius.ts'
import { HEAT_STOPS } from '../heat/heat-levels.ts'
import { MOVE_PERIODS, type MovePeriod } from '../moves/moves.ts'
import { formatCount } from '../tiles/copy.ts'
import { type Lens, LENS_ORDER } from '../view/lens.ts'
import { GroupPicker, type GroupPickerProps } from './group-picker.tsx'
import { BarDivider, MapBar } from './map-bar.tsx'

/**
 * The first stop has opacity 0 and would be invisible, so the gradient begins at the second,
 * `rgba(60,90,255,0.55)`. The stops' positions are dropped, which makes CSS space the five colors
 * evenly.
 */
const LEGEND_COLORS = HEAT_STOPS.slice(1).map(([, color]) => `rgba(${color.join()})`)
const SMALL_PILL = 'h-7 px-3'

interface MovesBarProps {
  period: MovePeriod
  onPeriodChange: (days: MovePeriod) => void
  /** Null until the moves are loaded. */
  movedCount: number | null
  /**
   * Highlights the pill that calls `onOpenMoved`.
   */
  movedOpen: boolean
  onOpenMoved: () => void
}

export interface LensHudProps extends GroupPickerProps, MovesBarProps {
  lens: Lens
  onLensChange: (lens: Lens) => void
  /** Null without a near filter. */
  nearCount: number | null
  onClearNear: () => void
}

/** The bars at the bottom of the map, centered in what the rail leaves visible. */
export function LensHud(props: LensHudProps) {
  // `props` stays whole because it is also spread into `MovesBar` and `GroupPicker`. A `nearCount`
  // of 0 still shows the nearby bar, so the filter can be cleared when it matches nobody.
  const { lens, onLensChange, nearCount, onClearNear } = props
  return (
    <div className="pointer-events-none absolute right-(--context-overlay-inset,0px) bottom-6 left-0 flex flex-col items-center gap-2 px-16">
      {nearCount !== null && (
        <MapBar role="group" aria-label="Nearby" className="gap-2.5 pl-4">
          <span className="type-caption text-ink-2">
            {formatCount(nearCount)} within {NEARBY_RADIUS_KM} km
          </span>
          <ActionPill className={SMALL_PILL} onClick={onClearNear}>
            Show everyone
          </ActionPill>
        </MapBar>
      )}
      {lens === 'heat' && <HeatLegend />}
      {lens === 'moved' && <MovesBar {...props} />}
      <MapBar>
        <ActionPillRow role="group" aria-label="Map views" className="gap-0.5">
          {LENS_ORDER.map(({ id, label }) => (
            <ActionPill key={id} selected={id === lens} onClick={() => onLensChange(id)}>
              {label}
            </ActionPill>
          ))}
        </ActionPillRow>
        <BarDivider />
        <GroupPicker {...props} />
      </MapBar>
    </div>
  )
}

const HeatLegend = () => (
  <MapBar role="group" aria-label="Heat legend" className="type-caption h-8 gap-2.5 px-3.5 text-ink-2">
    Fewer
    <span
      aria-hidden="true"
      className="h-1.5 w-32 rounded-pill"
      style={{ background: `linear-gradient(to right, ${LEGEND_COLORS.join()})` }}
    />
    More
  </MapBar>
)

/**
 * A count of 0 reads "Moves ›", just like one that is not loaded yet.
 */
const MovesBar = ({ period, onPeriodChange, movedCount, movedOpen, onOpenMoved }: MovesBarProps) => (
  <MapBar role="group" aria-label="Moved period" className="gap-0.5">
    {MOVE_PERIODS.map(days => (
      <ActionPill key={days} className={SMALL_PILL} selected={days === period} onClick={() => onPeriodChange(days)}>
        {days} days
      </ActionPill>
    ))}
    <BarDivider />
    <ActionPill className={SMALL_PILL} selected={movedOpen} onClick={onOpenMoved}>
      {movedCount ? `${formatCount(movedCount)} moved ›` : 'Moves ›'}
    </ActionPill>
  </MapBar>
)
