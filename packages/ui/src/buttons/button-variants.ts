import { focusRing } from '../styles/focus-ring.ts'
import { variants, type VariantProps } from '../styles/variants.ts'

/** What every pressable control shares. */
export const pressable = `inline-flex shrink-0 items-center justify-center transition-colors ${focusRing} disabled:pointer-events-none disabled:opacity-(--state-disabled-opacity) [&_svg]:pointer-events-none [&_svg]:shrink-0`

export type ButtonVariants = VariantProps<typeof buttonVariants>

export const buttonVariants = variants({
  base: `${pressable} relative gap-(--control-gap) leading-none font-semibold whitespace-nowrap select-none [&_svg:not([class*='size-'])]:size-4`,
  axes: {
    variant: {
      primary: 'bg-brand text-brand-on shadow-xs hover:bg-brand-hover active:bg-brand-pressed',
      secondary:
        'border border-hairline-strong bg-surface-0 text-ink-1 shadow-xs hover:bg-surface-1 active:bg-surface-2',
      tertiary: 'text-ink-2 hover:bg-surface-2 hover:text-ink-1',
      neutral: 'bg-surface-2 text-ink-2 hover:bg-surface-3 hover:text-ink-1 active:bg-surface-3',
      selected: 'bg-tab-pill font-medium text-ink-1',
      unselected: 'font-medium text-ink-3 hover:text-ink-1',
      danger: 'bg-danger text-white hover:bg-danger/90',
      link: 'text-ink-1 underline decoration-ink-4 underline-offset-4 hover:decoration-ink-1',
    },
    size: {
      sm: 'h-7 px-2.5 text-sm',
      md: 'h-(--control-height) px-(--control-padding) text-(length:--control-font-size)',
      lg: 'h-10 px-4 text-sm',
      icon: 'size-(--control-height) p-0 text-(length:--control-font-size)',
    },
    shape: {
      pill: 'rounded-pill after:absolute after:inset-x-0 after:-inset-y-1',
      form: 'rounded-md',
    },
  },
  defaults: { variant: 'primary', size: 'md', shape: 'pill' },
  compounds: [
    { when: { shape: 'pill', size: 'icon' }, classes: 'after:-inset-x-1' },
    { when: { variant: 'link' }, classes: 'h-auto rounded-none p-0 after:hidden' },
  ],
})
