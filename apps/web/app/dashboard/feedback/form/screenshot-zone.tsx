import type { Screenshot } from '@zenqo/local-db/outbox/feedback/feedback-request.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useRef } from 'react'

const CrossGlyph = SEMANTIC_ICONS['action.close']
const COPY = { chooser: 'Choose screenshot', reading: 'Reading screenshot…' }
const EMPTY = {
  Glyph: SEMANTIC_ICONS['action.attachImage'],
  name: 'Choose screenshot to attach',
  title: 'Drop a screenshot',
  detail: 'Drag it here, paste it, or tap to pick one',
}
const describeAttached = ({ name, data }: Screenshot) => ({
  Glyph: SEMANTIC_ICONS['status.selection'],
  name: 'Remove screenshot',
  title: 'Screenshot attached',
  detail: `${name} · ${Math.ceil((data.length * 0.75) / 1024)} KB · tap to remove`,
})

interface ScreenshotZoneProps {
  screenshot: Screenshot | undefined
  isReading: boolean
  isDragging: boolean
  onPick: (file: File) => void
  onRemove: () => void
}

export function ScreenshotZone({ screenshot, isReading, isDragging, onPick, onRemove }: ScreenshotZoneProps) {
  const chooser = useRef<HTMLInputElement>(null)
  const { Glyph, name, title, detail } = screenshot ? describeAttached(screenshot) : EMPTY
  return (
    <>
      <button
        type="button"
        aria-label={name}
        disabled={isReading}
        onClick={() => (screenshot ? onRemove() : chooser.current?.click())}
        className={cn(
          'flex items-center gap-3 rounded-md border border-dashed px-4 py-3 text-left text-ink-3 transition-colors enabled:hover:bg-surface-2 disabled:opacity-(--state-disabled-opacity)',
          isDragging ? 'border-ink-1' : 'border-hairline-strong',
          focusRing,
        )}
      >
        <Glyph size={20} className="shrink-0" />
        <span className="flex min-w-0 grow flex-col">
          <span className="type-secondary text-ink-1">{isReading ? COPY.reading : title}</span>
          <span className="truncate type-caption">{detail}</span>
        </span>
        {screenshot && <CrossGlyph size={16} className="shrink-0" />}
      </button>
      <input
        ref={chooser}
        type="file"
        hidden
        aria-label={COPY.chooser}
        accept="image/png,image/jpeg"
        onChange={({ currentTarget: input }) => {
          if (input.files?.[0]) onPick(input.files[0])
          // So that the same file can be picked again.
          input.value = ''
        }}
      />
    </>
  )
}
