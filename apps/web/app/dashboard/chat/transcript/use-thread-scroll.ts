import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createThreadScroll, type ThreadElements, type ThreadPosition } from './thread-scroll.ts'

export { THREAD_SCROLL } from './thread-scroll.ts'

export function useThreadScroll(position: ThreadPosition) {
  const scrollRef = useRef<HTMLDivElement>(null)
  const spacerRef = useRef<HTMLDivElement>(null)
  const [showLatest, setShowLatest] = useState(false)
  const [scroll] = useState(() => createThreadScroll(position, setShowLatest))

  const withElements = useCallback((work: (elements: ThreadElements) => void) => {
    if (scrollRef.current) work({ container: scrollRef.current, spacer: spacerRef.current })
  }, [])

  // Before paint, so that new content never flashes at the wrong offset.
  useLayoutEffect(() => withElements(elements => scroll.afterRender(elements, position)))

  useEffect(() => {
    const observer = new ResizeObserver(() => withElements(scroll.settle))
    withElements(({ container }) => observer.observe(container))
    return () => observer.disconnect()
  }, [scroll, withElements])

  // A card that collapses doesn't render the transcript, and would let the pinned question slide down.
  const contentRef = useCallback(
    (content: HTMLDivElement) => {
      let lastHeight = 0
      const observer = new ResizeObserver(() => {
        const height = content.offsetHeight
        if (height < lastHeight) withElements(scroll.settle)
        lastHeight = height
      })
      observer.observe(content)
      return () => observer.disconnect()
    },
    [scroll, withElements],
  )

  return {
    scrollRef,
    contentRef,
    spacerRef,
    showLatest,
    onScroll: () => withElements(scroll.handleScroll),
    toLatest: () => withElements(scroll.toLatest),
  }
}
