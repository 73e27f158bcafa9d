import { type ReactNode, useState } from 'react'

/** A scrolling area that hands its element to the lists inside it. */
export function ScrollBody({ children }: { children: (scrollParent: HTMLElement | null) => ReactNode }) {
  const [element, setElement] = useState<HTMLElement | null>(null)
  return (
    // Hiding a view detaches its refs; the lists must keep their scroll parent through that.
    <div ref={node => void (node && setElement(node))} className="h-full overflow-y-auto pt-2 pb-8">
      <div>{children(element)}</div>
    </div>
  )
}
