/*
 * Shows the back pill plain, over a coloured gradient and as a link.
 */
import { BackPill } from '../../../src/buttons/back-pill.tsx'
import { Row } from '../../layout.tsx'

export const Variants = () => (
  <Row>
    <BackPill>People</BackPill>
    <div className="rounded-lg bg-[linear-gradient(120deg,#6b8f71,#8fb7d9)] p-4">
      <BackPill variant="overMap">Map</BackPill>
    </div>
  </Row>
)

/**
 * The link's address is this entry's own id in the catalogue.
 */
export const AsLink = () => (
  <BackPill asChild>
    <a href="#buttons/back-pill">Inbox</a>
  </BackPill>
)
