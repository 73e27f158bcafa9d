import { pressable } from '@zenqo/ui/buttons/button-variants.ts'
import type { Glyph } from '@zenqo/ui/icons/glyph.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ComponentProps } from 'react'

const LOOKS = {
  quiet: 'text-ink-3 hover:bg-ink-1/8 hover:text-ink-1 aria-expanded:bg-ink-1/8 aria-expanded:text-ink-1',
  tinted: 'bg-ink-1/8 text-ink-2 hover:bg-ink-1/14 hover:text-ink-1',
  filled: 'bg-ink-1 text-ink-inverse hover:bg-ink-2',
  brand: 'bg-brand text-brand-on hover:bg-brand-hover active:bg-brand-pressed',
}

interface ComposerButtonProps extends ComponentProps<'button'> {
  label: string
  icon: Glyph
  look?: keyof typeof LOOKS
}

export const ComposerButton = ({
  label,
  icon: Icon,
  look = 'quiet',
  className,
  ...attributes
}: ComposerButtonProps) => (
  <button
    type="button"
    aria-label={label}
    title={label}
    {...attributes}
    className={cn(pressable, 'size-8 rounded-pill focus-visible:outline-offset-2', LOOKS[look], className)}
  >
    <Icon aria-hidden="true" size={17} />
  </button>
)
