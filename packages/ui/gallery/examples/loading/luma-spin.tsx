/*
 * Shows the spinner with its defaults, then at two given sizes.
 */
import { LumaSpin } from '../../../src/loading/luma-spin.tsx'
import { Row } from '../../layout.tsx'

export const Sizes = () => (
  <Row>
    <LumaSpin />
    <LumaSpin size={24} color="shadow-brand" />
    <LumaSpin size={14} />
  </Row>
)
