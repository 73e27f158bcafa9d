/*
 * Shows the switch off and on, each enabled and disabled, with no state kept here.
 */
import { Switch } from '../../../src/forms/switch.tsx'
import { Row } from '../../layout.tsx'

export const States = () => (
  <Row>
    <Switch aria-label="Off" />
    <Switch aria-label="On" defaultChecked />
    <Switch aria-label="Off and disabled" disabled />
    <Switch aria-label="On and disabled" disabled defaultChecked />
  </Row>
)
