import type { ComponentProps } from 'react'
import { elementOrChild, type AsChild } from '../as-child.tsx'
import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { cn } from '../styles/class-names.ts'
import { focusRing } from '../styles/focus-ring.ts'
import { variants } from '../styles/variants.ts'

const BackGlyph = SEMANTIC_ICONS['navigation.back']

const backPillVariants = variants({
  base: `inline-flex h-[30px] shrink-0 cursor-pointer items-center justify-center gap-0.5 rounded-pill pr-3 pl-1.5 text-sm leading-none font-medium text-ink-2 transition-[background-color] ${focusRing}`,
  axes: {
    variant: {
      plain: 'bg-surface-2 hover:bg-surface-3',
      overMap:
        'bg-back-frost shadow-[0_0_0_1px_var(--hairline-strong),0_6px_18px_rgba(0,0,0,0.18)] backdrop-blur-md hover:bg-back-frost-hover',
    },
  },
  defaults: { variant: 'plain' },
})

export interface BackPillProps extends ComponentProps<'button'>, AsChild {
  /** "overMap" stays readable over a map. Default: "plain". */
  variant?: 'plain' | 'overMap'
}

export function BackPill({ variant = 'plain', className, ...attributes }: BackPillProps) {
  return elementOrChild(
    'button',
    {
      ...(attributes.asChild ? {} : { type: 'button' }),
      'data-back-pill': variant,
      ...attributes,
      className: cn(backPillVariants({ variant }), className),
    },
    children => (
      <>
        <BackGlyph size={15} className="shrink-0" />
        {children}
      </>
    ),
  )
}
