import { useRender } from '@base-ui/react/use-render'
import { Children, cloneElement, isValidElement, type ComponentProps, type ReactElement, type ReactNode } from 'react'
import { cn } from './styles/class-names.ts'

export interface AsChild {
  /** Whether the single child becomes the element, with this view's look and behaviour. Default: false. */
  asChild?: boolean | undefined
}

interface ElementAttributes extends AsChild {
  children?: ReactNode
  className?: string | undefined
  [attribute: string]: unknown
}

/**
 * Draws an element of `tag`, or with `asChild` the single child in its place. The child's own attributes and
 * classes win. `content` may add to what the element holds.
 */
export function useElementOrChild(
  tag: 'button' | 'span' | 'div',
  { asChild = false, children, className, ...attributes }: ElementAttributes,
  content: (children: ReactNode) => ReactNode = children => children,
): ReactElement {
  const child = asChild ? singleChild(children) : null
  return useRender({
    defaultTagName: tag,
    render: child ? cloneElement(child, undefined, content(child.props.children)) : undefined,
    props: {
      ...attributes,
      className: cn(className, child?.props.className),
      ...(child ? {} : { children: content(children) }),
    },
  })
}

/** A primitive's own button, or with `asChild` the single child in its place, told in the primitive's terms. */
export const buttonOrChild = ({ asChild = false, children, ...attributes }: ComponentProps<'button'> & AsChild) =>
  asChild ? { ...attributes, render: singleChild(children) } : { ...attributes, children }

function singleChild(children: ReactNode): ReactElement<{ className?: string; children?: ReactNode }> {
  const child = Children.toArray(children).find(isValidElement)
  if (!child) throw new Error('asChild needs an element as the only child.')
  return child as ReactElement<{ className?: string; children?: ReactNode }>
}
