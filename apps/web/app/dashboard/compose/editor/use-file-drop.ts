import { type DragEvent, useState } from 'react'
import type { ComposeCore } from '../core/use-compose-core.ts'

/** Lets files be dropped anywhere on the element that gets `handlers`. Other drags pass through. */
export function useFileDrop(core: ComposeCore) {
  const [isDragging, setDragging] = useState(false)
  const takes = (event: DragEvent) =>
    core.canEditAttachments && !core.isLinkedIn && event.dataTransfer.types.includes('Files')
  return {
    isDragging,
    handlers: {
      onDragOver(event: DragEvent) {
        if (!takes(event)) return
        event.preventDefault()
        setDragging(true)
      },
      onDragLeave(event: DragEvent) {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setDragging(false)
      },
      onDrop(event: DragEvent) {
        setDragging(false)
        if (!takes(event)) return
        event.preventDefault()
        core.addFiles(event.dataTransfer.files)
      },
    },
  }
}
