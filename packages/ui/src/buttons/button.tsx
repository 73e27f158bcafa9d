import type { ComponentProps } from 'react'
import { useElementOrChild, type AsChild } from '../as-child.ts'
import { cn } from '../styles/class-names.ts'
import { buttonVariants, type ButtonVariants } from './button-variants.ts'

export interface ButtonProps extends ComponentProps<'button'>, ButtonVariants, AsChild {}

export function Button({ variant, size, shape, className, ...attributes }: ButtonProps) {
  return useElementOrChild('button', {
    ...(attributes.asChild ? {} : { type: 'button' }),
    ...attributes,
    className: cn(buttonVariants({ variant, size, shape }), className),
  })
}
