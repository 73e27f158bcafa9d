/*
 * Shows the qualifier without a tone, then as 'solid' and 'danger'.
 */
import { Qualifier } from '../../../src/buttons/qualifier.tsx'
import { Row } from '../../layout.tsx'

export const Tones = () => (
  <Row>
    <Qualifier>Early</Qualifier>
    <Qualifier tone="solid">Update</Qualifier>
    <Qualifier tone="danger">Failed</Qualifier>
  </Row>
)
