/*
 * Shows the mark sized and coloured by classes, then the wordmark at two sizes.
 */
import { Logo } from '../../../src/icons/logo.tsx'
import { Row } from '../../layout.tsx'

export const MarkAndName = () => (
  <Row>
    <Logo className="h-9 w-[30px] text-brand" />
    <Logo wordmark wordmarkSize={15} />
    <Logo wordmark wordmarkSize={32} />
  </Row>
)
