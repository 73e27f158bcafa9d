import type { ComponentProps, ElementType } from 'react'

/** What a primitive takes, with a class list that can be merged: theirs may also be a function. */
export type StyledProps<Primitive extends ElementType> = Omit<ComponentProps<Primitive>, 'className'> & {
  className?: string | undefined
}
