/*
 * Shows the pill without a tone and with 'activity'.
 */
import { Pill } from '../../../src/buttons/pill.tsx'
import { Row } from '../../layout.tsx'

export const Tones = () => (
  <Row>
    <Pill>Reminder</Pill>
    <Pill tone="activity">Snoozed</Pill>
  </Row>
)
