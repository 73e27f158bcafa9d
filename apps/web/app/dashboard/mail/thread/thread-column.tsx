import { useMediaQuery } from '@zenqo/ui/appearance/use-media-query.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ComponentProps } from 'react'

const PHONE_LAYOUT_QUERY = '(max-width: 759px)'

export const usePhoneLayout = () => useMediaQuery(PHONE_LAYOUT_QUERY)

/** The centred column in which the heading, the messages and the dock line up. */
export const ThreadColumn = ({ className, ...attributes }: ComponentProps<'div'>) => (
  <div className={cn('mx-auto w-full max-w-200 px-10', className)} {...attributes} />
)
