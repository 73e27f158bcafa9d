import { systemTime } from '@zenqo/contracts/time.ts'
import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore, type RefObject } from 'react'
import type { dictationOutcome, VoiceRecording } from '../../chat-session/voice-uploads.ts'
import { useLatest } from '../../navigation/use-latest.ts'
import { openMicrophone } from '../voice/microphone.ts'
import type { RecordingEnding } from '../voice/voice-recorder-row.tsx'
import { createVoiceRecorder } from '../voice/voice-recorder.ts'
import { insertAtCursor } from './draft-text.ts'

export interface ComposerVoice {
  onVoiceMessage: (recording: VoiceRecording) => void
  onDictate: typeof dictationOutcome
  onOpenSettings: () => void
}

interface RecordingOptions {
  voice: ComposerVoice | undefined
  draft: string
  onDraftChange: (text: string) => void
  field: RefObject<HTMLTextAreaElement | null>
}

/** A composer's voice messages and dictations. */
export function useComposerRecording({ field, ...options }: RecordingOptions) {
  const latest = useLatest(options)
  const [recorder] = useState(() => createVoiceRecorder(openMicrophone, systemTime))
  const status = useSyncExternalStore(recorder.subscribe, () => recorder.getState().status)
  const [started, setStarted] = useState({ ending: 'send' as RecordingEnding, height: 0, cursor: 0 })
  const [hasDictationFailed, setDictationFailed] = useState(false)
  const isRecording = status === 'starting' || status === 'recording' || status === 'full'

  // Hiding the view runs this too: the microphone never stays on unseen.
  useEffect(() => recorder.cancel, [recorder])

  // The field is replaced while a recording runs, so it gets the focus and its caret back afterwards.
  const caret = useRef<number | null>(null)
  useLayoutEffect(() => {
    if (isRecording || caret.current === null) return
    field.current?.focus({ preventScroll: true })
    field.current?.setSelectionRange(caret.current, caret.current)
    caret.current = null
  })

  function start(ending: RecordingEnding, height: number) {
    const cursor = field.current?.selectionStart ?? options.draft.length
    caret.current = cursor
    setDictationFailed(false)
    setStarted({ ending, height, cursor })
    void recorder.start()
  }

  async function finish() {
    const recording = await recorder.finish()
    const { voice } = latest.current
    if (!recording || !voice) return
    if (started.ending === 'send') return voice.onVoiceMessage(recording)
    const heard = await voice.onDictate(recording)
    if (typeof heard !== 'string') return setDictationFailed(heard !== null)
    // The user may have typed on while the words were transcribed.
    const { text, cursor } = insertAtCursor(latest.current.draft, heard, started.cursor)
    caret.current = cursor
    latest.current.onDraftChange(text)
  }

  function clearFailure() {
    setDictationFailed(false)
    if (status === 'failed') recorder.cancel()
  }

  return {
    row: isRecording ? { recorder, ending: started.ending, minHeight: started.height, onFinish: finish } : null,
    isDenied: status === 'denied',
    hasFailed: hasDictationFailed || status === 'failed',
    start,
    clearFailure,
  }
}
