/*
 * Shows a tooltip on each side of an icon button.
 */
import { IconButton } from '../../../src/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '../../../src/icons/semantic-icons.ts'
import { Tooltip } from '../../../src/layers/tooltip.tsx'
import { Row } from '../../layout.tsx'

const PinGlyph = SEMANTIC_ICONS['action.pin']

/**
 * The button holds only a glyph, so aria-label names it; the tooltip has its own text, "On the
 * top" for "Pin on the top".
 */
export const Sides = () => (
  <Row>
    {(['top', 'right', 'bottom', 'left'] as const).map(side => (
      <Tooltip key={side} content={`On the ${side}`} side={side}>
        <IconButton aria-label={`Pin on the ${side}`}>
          <PinGlyph />
        </IconButton>
      </Tooltip>
    ))}
  </Row>
)
