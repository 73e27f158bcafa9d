import { systemTime } from '@zenqo/contracts/time.ts'
import {
  use,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
  type RefObject,
} from 'react'
import { CoveredContext } from '@zenqo/ui/layers/covered.ts'
import type { RecordingOrigin } from '../../chat-session/voice-outbox.ts'
import type { VoiceRecording } from '../../chat-session/voice-uploads.ts'
import { focusUnlessTyping } from '../use-reply-focus.ts'
import { openMicrophone } from '../voice/microphone.ts'
import type { RecordingEnding } from '../voice/voice-recorder-row.tsx'
import { createVoiceRecorder } from '../voice/voice-recorder.ts'

/** Dictated words made the draft longer at `place`. */
export type OnInsert = (place: number, growth: number) => void

export interface ComposerVoice {
  /** The open conversation. */
  conversationId: string | null
  /** The conversation to which the recordings belong that begin now. */
  origin: RecordingOrigin
  /** Words that were dictated into the draft are still to come. */
  isTranscribing: boolean
  /** `isCut`: the user went elsewhere in mid-sentence, so the message waits to be sent by hand. */
  onVoiceMessage: (recording: VoiceRecording, isCut: boolean) => void
  /** Without `onInsert` the dictation was cut, and waits for `onRetryDictation`. */
  onDictate: (recording: VoiceRecording, cursor: number, onInsert?: OnInsert) => void
  /** There while a dictation waits to be transcribed again. */
  onRetryDictation: ((onInsert: OnInsert) => void) | undefined
  onDeleteDictation: () => void
  onOpenSettings: () => void
}

interface RecordingOptions {
  voice: ComposerVoice | undefined
  field: RefObject<HTMLTextAreaElement | null>
}

/** A composer's voice messages and dictations. */
export function useComposerRecording({ field, voice }: RecordingOptions) {
  const [recorder] = useState(() => createVoiceRecorder(openMicrophone, systemTime))
  const status = useSyncExternalStore(recorder.subscribe, () => recorder.getState().status)
  const [started, setStarted] = useState({ ending: 'send' as RecordingEnding, height: 0, voice })
  const isRecording = ['starting', 'recording', 'full', 'cut'].includes(status)

  // The field is replaced while a recording runs, so it gets the focus and its caret back afterwards. The caret is also
  // where a dictation's words go.
  const caret = useRef<number | null>(null)
  /**
   * Keeps the caret at the same words when a dictation is inserted before them. The user may be typing, or recording the
   * next sentence, for which `caret` holds the place.
   */
  const moveCaret: OnInsert = (place, growth) => {
    const current = caret.current ?? field.current?.selectionStart ?? place
    caret.current = current < place ? current : current + growth
  }
  useLayoutEffect(() => {
    if (isRecording || caret.current === null) return
    focusUnlessTyping(field.current)
    field.current?.setSelectionRange(caret.current, caret.current)
    caret.current = null
  })

  function start(ending: RecordingEnding, height: number) {
    caret.current = field.current?.selectionStart ?? 0
    setStarted({ ending, height, voice })
    void recorder.start()
  }

  async function finish(isCut: boolean) {
    const { ending, voice: voiceAtStart } = started
    const cursor = caret.current ?? 0
    const recording = await recorder.finish()
    if (!recording) return
    if (ending === 'send') voiceAtStart?.onVoiceMessage(recording, isCut)
    else voiceAtStart?.onDictate(recording, cursor, isCut ? undefined : moveCaret)
  }

  // The microphone never stays on unseen: neither in a hidden or covered view nor in another conversation.
  const cut = useEffectEvent(() => {
    void finish(true)
    caret.current = null
  })
  useEffect(() => () => cut(), [])
  const conversationId = voice?.conversationId
  const isElsewhere = started.voice?.origin.conversationId !== conversationId
  useEffect(() => {
    if (isElsewhere) cut()
  }, [isElsewhere])
  const isCovered = use(CoveredContext)
  useEffect(() => {
    if (isCovered) cut()
  }, [isCovered])

  function clearFailure() {
    if (status === 'denied' || status === 'failed') recorder.cancel()
  }

  return {
    row: isRecording
      ? { recorder, ending: started.ending, minHeight: started.height, onFinish: () => void finish(false) }
      : null,
    isDenied: status === 'denied',
    hasFailed: status === 'failed' || voice?.onRetryDictation !== undefined,
    retry: voice?.onRetryDictation && (() => voice.onRetryDictation?.(moveCaret)),
    start,
    clearFailure,
  }
}
