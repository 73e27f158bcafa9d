/*
 * Shows the line glyphs in three sizes, and the brand glyphs with and without a colour given.
 */
import { LinkedinGlyph, WhatsappGlyph } from '../../../src/icons/brand-glyphs.tsx'
import {
  ArchiveGlyph,
  CheckGlyph,
  DifferentGlyph,
  MailGlyph,
  MergeGlyph,
  RestoreGlyph,
} from '../../../src/icons/line-glyphs.tsx'
import { Row, Stack } from '../../layout.tsx'

const GLYPHS = [MergeGlyph, DifferentGlyph, ArchiveGlyph, RestoreGlyph, MailGlyph, CheckGlyph]

/**
 * Six glyphs in each of three rows. The index can serve as key because the list is constant and
 * never reordered.
 */
export const Lines = () => (
  <Stack>
    {[16, 20, 26].map(size => (
      <Row key={size}>
        {GLYPHS.map((Glyph, index) => (
          <Glyph key={index} size={size} />
        ))}
      </Row>
    ))}
  </Stack>
)

export const Brands = () => (
  <Row>
    <LinkedinGlyph size={20} />
    <WhatsappGlyph size={20} />
    <LinkedinGlyph size={32} color="#0a66c2" />
    <WhatsappGlyph size={32} color="#25d366" />
  </Row>
)
