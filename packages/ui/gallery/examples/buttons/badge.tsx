/*
 * Shows a badge for each listed variant, with the variant's name as its text, and one without the
 * dot.
 */
import { Badge } from '../../../src/buttons/badge.tsx'
import { Row } from '../../layout.tsx'

const VARIANTS = ['neutral', 'active', 'success', 'warning', 'danger'] as const

export const Variants = () => (
  <Row>
    {VARIANTS.map(variant => (
      <Badge key={variant} variant={variant}>
        {variant}
      </Badge>
    ))}
  </Row>
)

export const WithoutDot = () => <Badge showDot={false}>12 people</Badge>
