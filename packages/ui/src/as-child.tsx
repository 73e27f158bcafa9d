import { useRender } from '@base-ui/react/use-render'
import {
  Children,
  cloneElement,
  createElement,
  isValidElement,
  type ComponentProps,
  type ReactElement,
  type ReactNode,
} from 'react'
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
 * An element of `tag`, or with `asChild` the single child in its place. The child's own attributes and classes win.
 * `content` may add to what the element holds.
 */
export function elementOrChild(
  tag: 'button' | 'div',
  { asChild = false, children, ...attributes }: ElementAttributes,
  content: (children: ReactNode) => ReactNode = children => children,
): ReactElement {
  if (!asChild) return createElement(tag, attributes, content(children))
  const child = singleChild(children)
  return <Lent child={cloneElement(child, undefined, content(child.props.children))} {...attributes} />
}

/** A primitive's own button, or with `asChild` the single child in its place, told in the primitive's terms. */
export const buttonOrChild = ({ asChild = false, children, ...attributes }: ComponentProps<'button'> & AsChild) =>
  asChild ? { ...attributes, render: singleChild(children) } : { ...attributes, children }

type Child = ReactElement<{ className?: string; children?: ReactNode }>

const Lent = ({ child, className, ...attributes }: ElementAttributes & { child: Child }) =>
  useRender({ render: child, props: { ...attributes, className: cn(className, child.props.className) } })

function singleChild(children: ReactNode): Child {
  const child = Children.toArray(children).find(isValidElement)
  if (!child) throw new Error('asChild needs an element as the only child.')
  return child as Child
}
