import { useEffect, useEffectEvent, useId, useState, type RefObject } from 'react'
import { pastedFiles } from '../../shell-signals/pasted-files.ts'
import { isTypingTarget } from '../../shell-signals/typing-target.ts'

/** The composers that take files. The last one gets them. */
let owners: string[] = []

function release(owner: string) {
  owners = owners.filter(each => each !== owner)
}

function claim(owner: string) {
  release(owner)
  owners.push(owner)
}

/** A mail takes its own files, or none. */
const isOverMail = ({ target }: Event) =>
  target instanceof Element && target.closest('[data-compose-layout], [data-layout][data-mode]') !== null

/**
 * Takes files that are dropped on the window, or pasted into `field` or outside any field. A hidden view takes none,
 * because React undoes its effects.
 */
export function useWindowFileDrop(add: (files: File[]) => void, field: RefObject<HTMLElement | null>) {
  const owner = useId()
  const [dragging, setDragging] = useState(false)
  const isOwner = useEffectEvent(() => owners.at(-1) === owner)
  const take = useEffectEvent((event: Event, files: ArrayLike<File> = []) => {
    const isOurs = event.target === field.current || isOwner()
    if (!isOurs || event.defaultPrevented || files.length === 0) return
    event.preventDefault()
    add(Array.from(files))
  })

  useEffect(() => {
    const controller = new AbortController()
    const options = { signal: controller.signal }
    function allowDrop(event: DragEvent) {
      if (!isOwner() || !event.dataTransfer?.types.includes('Files')) return
      event.preventDefault()
      setDragging(!isOverMail(event))
    }
    function handleDragLeave(event: DragEvent) {
      const hasLeftWindow = !event.relatedTarget
      if (hasLeftWindow) setDragging(false)
    }
    function takeDrop(event: DragEvent) {
      // Left alone, the browser would open the file.
      if (isOverMail(event)) event.preventDefault()
      else take(event, event.dataTransfer?.files)
    }
    function takePaste(event: ClipboardEvent) {
      const isElsewhere = isTypingTarget(event.target) && event.target !== field.current
      if (!isElsewhere) take(event, pastedFiles(event.clipboardData))
    }
    claim(owner)
    window.addEventListener('dragover', allowDrop, options)
    window.addEventListener('dragleave', handleDragLeave, options)
    // In the capture phase, because another drop zone may stop the event.
    window.addEventListener('drop', () => setDragging(false), { ...options, capture: true })
    window.addEventListener('drop', takeDrop, options)
    window.addEventListener('paste', takePaste, options)
    return () => {
      controller.abort()
      release(owner)
      setDragging(false)
    }
  }, [owner, field])

  return { dragging, claim: () => claim(owner) }
}
