import type { ComponentProps } from 'react'
import { useLocalRouter } from './router.ts'
import { parseHref } from './location.ts'
import { isPlainClick } from './routing/plain-click.ts'
import type { NavigateOptions } from './routing/router.ts'

export interface LinkProps extends ComponentProps<'a'>, NavigateOptions {
  href: string
  /** Whether the new place takes this one's in the history. Default: false. */
  replace?: boolean
}

/** A link to a page of the dashboard, or to anywhere else. */
export function Link({ href, replace = false, scroll = true, onClick, ...attributes }: LinkProps) {
  const router = useLocalRouter()
  return (
    <a
      {...attributes}
      href={parseHref(href, location.href) ? href : undefined}
      onClick={event => {
        onClick?.(event)
        if (!isPlainClick(event, event.currentTarget)) return
        event.preventDefault()
        if (replace) router.replace(href, { scroll })
        else router.push(href, { scroll })
      }}
    />
  )
}
