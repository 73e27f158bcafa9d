/*
 * Shows the button in its variants, sizes and shapes, and as a link. Three of the examples share
 * AllVariants and differ in the one prop they pass.
 */
import { Button, type ButtonProps } from '../../../src/buttons/button.tsx'
import { SEMANTIC_ICONS } from '../../../src/icons/semantic-icons.ts'
import { Row, Stack } from '../../layout.tsx'

const AddGlyph = SEMANTIC_ICONS['action.add']
const VARIANTS = ['primary', 'secondary', 'tertiary', 'neutral', 'selected', 'unselected', 'danger', 'link'] as const
const SIZES = ['sm', 'md', 'lg'] as const

/**
 * AllVariants is declared further down, which works because it is read when this renders, not when
 * the module loads.
 */
export const Variants = () => <AllVariants />
export const Disabled = () => <AllVariants disabled />
export const FormShape = () => <AllVariants shape="form" />

export const Sizes = () => (
  <Stack>
    {(['pill', 'form'] as const).map(shape => (
      <Row key={shape}>
        {SIZES.map(size => (
          <Button key={size} size={size} shape={shape} variant="secondary">
            <AddGlyph />
            Add person
          </Button>
        ))}
        <Button size="icon" shape={shape} variant="secondary" aria-label="Add">
          <AddGlyph />
        </Button>
      </Row>
    ))}
  </Stack>
)

export const AsLink = () => (
  <Button asChild variant="secondary">
    <a href="#buttons/button">Open the profile</a>
  </Button>
)

/**
 * Not exported, since each export becomes an example. The props are spread last, so a variant
 * among them would replace the listed one.
 */
const AllVariants = (props: ButtonProps) => (
  <Row>
    {VARIANTS.map(variant => (
      <Button key={variant} variant={variant} {...props}>
        {variant}
      </Button>
    ))}
  </Row>
)
