/*
 * Puts the design's styles on Base UI's checkbox and lets a single `checked` prop carry three
 * states. The value "indeterminate" is split into the two props that the primitive expects, and it
 * also picks the minus instead of the check mark. Everything else goes to the primitive.
 */
import { Checkbox as Primitive } from '@base-ui/react/checkbox'
import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { cn } from '../styles/class-names.ts'
import { offsetFocusRing } from '../styles/focus-ring.ts'
import type { StyledProps } from '../styles/styled-props.ts'

const CheckGlyph = SEMANTIC_ICONS['status.selection']
const MinusGlyph = SEMANTIC_ICONS['status.indeterminate']

/**
 * The primitive's own two props are taken out, so that callers can't set a combination that
 * contradicts `checked`.
 */
interface CheckboxProps extends Omit<StyledProps<typeof Primitive.Root>, 'checked' | 'indeterminate'> {
  checked?: boolean | 'indeterminate' | undefined
}

export function Checkbox({ checked, className, ...attributes }: CheckboxProps) {
  // For "indeterminate" the primitive gets `checked` as false. An undefined `checked` is passed on
  // as it is, which leaves the primitive to keep its own state.
  const indeterminate = checked === 'indeterminate'
  const Mark = indeterminate ? MinusGlyph : CheckGlyph
  return (
    <Primitive.Root
      checked={indeterminate ? false : checked}
      indeterminate={indeterminate}
      className={cn(
        'peer inline-flex size-4 shrink-0 items-center justify-center rounded-sm border border-hairline-strong bg-surface-0 transition-colors data-checked:border-brand data-checked:bg-brand data-disabled:cursor-not-allowed data-disabled:opacity-(--state-disabled-opacity) data-indeterminate:border-brand data-indeterminate:bg-brand',
        offsetFocusRing,
        className,
      )}
      {...attributes}
    >
      <Primitive.Indicator className="text-white">
        <Mark size={12} />
      </Primitive.Indicator>
    </Primitive.Root>
  )
}
