/*
 * Shows the icon button in four intents, disabled and small.
 */
import { IconButton } from '../../../src/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '../../../src/icons/semantic-icons.ts'
import { Row } from '../../layout.tsx'

const EditGlyph = SEMANTIC_ICONS['action.edit']

/**
 * The intent's name doubles as the tooltip. The disabled button has no tooltip here, so it is
 * named by aria-label.
 */
export const Intents = () => (
  <Row>
    {(['neutral', 'confirm', 'cancel', 'danger'] as const).map(intent => (
      <IconButton key={intent} intent={intent} tooltip={intent}>
        <EditGlyph />
      </IconButton>
    ))}
    <IconButton disabled aria-label="disabled">
      <EditGlyph />
    </IconButton>
  </Row>
)

export const Small = () => (
  <IconButton size="sm" aria-label="Edit">
    <EditGlyph />
  </IconButton>
)
