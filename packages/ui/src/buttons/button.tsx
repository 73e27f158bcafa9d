import type { ComponentProps } from 'react'
import { elementOrChild, type AsChild } from '../as-child.tsx'
import { cn } from '../styles/class-names.ts'
import { buttonVariants, type ButtonVariants } from './button-variants.ts'

export interface ButtonProps extends ComponentProps<'button'>, ButtonVariants, AsChild {}

export function Button({ variant, size, shape, className, ...attributes }: ButtonProps) {
  return elementOrChild('button', {
    ...(attributes.asChild ? {} : { type: 'button' }),
    ...attributes,
    className: cn(buttonVariants({ variant, size, shape }), className),
  })
}
