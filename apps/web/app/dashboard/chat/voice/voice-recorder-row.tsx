/*
 * Renders the recorder's state as a row with cancel, live bars, elapsed time and a finishing
 * button. The bars read levels from the recorder and hand smoothed ones back, which later become
 * the recording's peaks. Cancelling acts on the recorder directly, while finishing is left to the
 * parent.
 */
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useEffect, useRef, useSyncExternalStore, type KeyboardEvent } from 'react'
import { ComposerButton } from '../composer/composer-button.tsx'
import { formatVoiceTime } from './levels.ts'
import type { VoiceRecorder } from './voice-recorder.ts'
import { VoiceBars } from './waveform.tsx'

/** A voice message is sent; a dictation is done. */
export type RecordingEnding = 'send' | 'done'

const DISCONNECTED = 'Microphone disconnected'
const FINISH = {
  send: { label: 'Send', icon: SEMANTIC_ICONS['action.submit'], look: 'brand' },
  done: { label: 'Done', icon: SEMANTIC_ICONS['status.selection'], look: 'filled' },
} as const

interface VoiceRecorderRowProps {
  recorder: VoiceRecorder
  /**
   * Chooses only the button's label, icon and look; what finishing does is up to onFinish.
   */
  ending: RecordingEnding
  minHeight: number
  onFinish: () => void
}

export function VoiceRecorderRow({ recorder, ending, minHeight, onFinish }: VoiceRecorderRowProps) {
  // Both functions stay the same for the life of a recorder, so rendering again doesn't subscribe
  // again.
  const { status, elapsedMs } = useSyncExternalStore(recorder.subscribe, recorder.getState)
  const finishButton = useRef<HTMLButtonElement>(null)
  // With the focus inside the row, Enter or Space finishes, and Escape bubbles up to the handler
  // below.
  useEffect(() => finishButton.current?.focus({ preventScroll: true }), [])

  function cancelOnEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    // Otherwise the key would also close the panel.
    event.preventDefault()
    recorder.cancel()
  }
  return (
    <div
      role="presentation"
      data-unsaved-input=""
      className="flex items-center gap-3 px-1"
      style={{ minHeight }}
      onKeyDown={cancelOnEscape}
    >
      <ComposerButton label="Cancel" icon={SEMANTIC_ICONS['action.close']} onClick={recorder.cancel} />
      <VoiceBars running={status === 'recording'} level={recorder.level} onLevel={recorder.noteLevel} />
      {status === 'cut' && (
        <span role="status" className="type-caption text-ink-2">
          {DISCONNECTED}
        </span>
      )}
      <span role="timer" aria-live="off" className="type-caption text-ink-3 tabular-nums">
        {formatVoiceTime(elapsedMs)}
      </span>
      <ComposerButton ref={finishButton} {...FINISH[ending]} onClick={onFinish} />
    </div>
  )
}
