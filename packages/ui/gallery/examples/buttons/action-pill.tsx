/*
 * Shows a row of three pills: one selected, one explicitly unselected, and one with an icon and no
 * selected state.
 */
import { ActionPill, ActionPillRow } from '../../../src/buttons/action-pill.tsx'
import { StrokeIcon } from '../../../src/icons/stroke-icon.tsx'

export const InARow = () => (
  <ActionPillRow>
    <ActionPill selected>People</ActionPill>
    <ActionPill selected={false}>Companies</ActionPill>
    <ActionPill>
      <StrokeIcon paths={['M12 5v14', 'M5 12h14']} size={16} />
      Add filter
    </ActionPill>
  </ActionPillRow>
)
