import { useEffect, useEffectEvent, useId, useState } from 'react'

/** The composers that take files. The last one gets them. */
let owners: string[] = []

function release(owner: string) {
  owners = owners.filter(each => each !== owner)
}

function claim(owner: string) {
  release(owner)
  owners.push(owner)
}

/** Takes files that are dropped on or pasted into the window. A hidden view takes none, since its effects rest. */
export function useWindowFileDrop(add: (files: File[]) => void) {
  const owner = useId()
  const [dragging, setDragging] = useState(false)
  const isOwner = useEffectEvent(() => owners.at(-1) === owner)
  const take = useEffectEvent((event: Event, data: DataTransfer | null) => {
    if (owners.at(-1) !== owner || event.defaultPrevented || !data?.files.length) return
    event.preventDefault()
    add([...data.files])
  })

  useEffect(() => {
    const controller = new AbortController()
    const options = { signal: controller.signal }
    function allowDrop(event: DragEvent) {
      if (!isOwner() || !event.dataTransfer?.types.includes('Files')) return
      event.preventDefault()
      setDragging(true)
    }
    claim(owner)
    window.addEventListener('dragover', allowDrop, options)
    window.addEventListener('dragleave', event => !event.relatedTarget && setDragging(false), options)
    // In the capture phase, because another drop zone may stop the event.
    window.addEventListener('drop', () => setDragging(false), { ...options, capture: true })
    window.addEventListener('drop', event => take(event, event.dataTransfer), options)
    window.addEventListener('paste', event => take(event, event.clipboardData), options)
    return () => {
      controller.abort()
      release(owner)
      setDragging(false)
    }
  }, [owner])

  return { dragging, claim: () => claim(owner) }
}
