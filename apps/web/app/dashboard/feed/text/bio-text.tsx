import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useLayoutEffect, useRef, useState } from 'react'
import { InlineToggle } from './inline-toggle.tsx'

/** Item ids. Kept outside React, because a virtual list unmounts the rows that scroll away. */
const openBios = new Set<string>()

/** A bio folded to two lines. */
export function BioText({ id, bio }: { id: string; bio: string }) {
  const text = useRef<HTMLParagraphElement>(null)
  const [open, setOpen] = useState(() => openBios.has(id))
  const [overflows, setOverflows] = useState(false)
  useLayoutEffect(() => {
    const element = text.current
    if (open || !element) return
    const measure = () => setOverflows(element.scrollHeight > element.clientHeight + 1)
    // The observer's first call comes a frame late, and the rows below would move.
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [open])
  function toggle() {
    if (open) openBios.delete(id)
    else openBios.add(id)
    setOpen(!open)
  }
  return (
    <>
      <p
        ref={text}
        data-feed-bio=""
        className={cn('wrap-anywhere whitespace-pre-line text-ink-2', !open && 'line-clamp-2')}
      >
        {bio}
      </p>
      {(open || overflows) && (
        <InlineToggle expanded={open} onToggle={toggle}>
          {open ? 'See less' : 'See more'}
        </InlineToggle>
      )}
    </>
  )
}
