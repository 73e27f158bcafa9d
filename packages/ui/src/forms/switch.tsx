import { Switch as Primitive } from '@base-ui/react/switch'
import { cn } from '../styles/class-names.ts'
import { offsetFocusRing } from '../styles/focus-ring.ts'
import type { StyledProps } from '../styles/styled-props.ts'

/** An on/off switch. A press counts anywhere in its hit area, which is taller than the track. */
export const Switch = ({ className, ...attributes }: StyledProps<typeof Primitive.Root>) => (
  <Primitive.Root
    className={cn(
      'relative inline-flex h-(--switch-height) w-(--switch-width) shrink-0 cursor-pointer rounded-pill p-(--switch-pad) transition-colors after:absolute after:top-1/2 after:left-1/2 after:h-(--control-target) after:w-full after:min-w-(--control-target) after:-translate-1/2 data-checked:bg-(--switch-on-bg) data-disabled:cursor-not-allowed data-disabled:opacity-(--state-disabled-opacity) data-unchecked:bg-(--switch-off-bg) data-unchecked:inset-ring data-unchecked:inset-ring-(--switch-off-border)',
      offsetFocusRing,
      className,
    )}
    {...attributes}
  >
    <Primitive.Thumb className="pointer-events-none size-(--switch-knob) rounded-pill bg-(--switch-knob-color) shadow-raised transition-transform data-checked:translate-x-[calc(var(--switch-width)-var(--switch-knob)-2*var(--switch-pad))]" />
  </Primitive.Root>
)
