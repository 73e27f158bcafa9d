/*
 * Runs one recording at a time, from asking for the microphone to the finished audio with its
 * length and peaks. A timer publishes the elapsed time until the limit is reached or the
 * microphone is gone; the capture is then kept until it is finished or cancelled. Levels aren't
 * sampled here: the caller reads level and returns values through noteLevel.
 */
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { VOICE_MAX_MS, type VoiceRecording } from '../../chat-session/voice-uploads.ts'
import { peaksOf } from './levels.ts'
import type { Microphone } from './microphone.ts'

const TICK_MS = 200

interface RecorderState {
  /** "full": paused at the time limit; "cut": the microphone is gone. Both last until the user sends or cancels. */
  status: 'idle' | 'starting' | 'recording' | 'full' | 'cut' | 'denied' | 'failed'
  elapsedMs: number
}

export type VoiceRecorder = ReturnType<typeof createVoiceRecorder>

const IDLE: RecorderState = { status: 'idle', elapsedMs: 0 }

const isRefusal = (error: unknown) =>
  error instanceof DOMException && ['NotAllowedError', 'SecurityError'].includes(error.name)

export function createVoiceRecorder(openMicrophone: () => Promise<Microphone>, time: Time) {
  const { getState, setState, subscribe } = createObservable(IDLE)
  // Set while a microphone is held, also in "full" and "cut", so that finish can still collect the
  // audio.
  let capture: { microphone: Microphone; startedAt: number; levels: number[]; timer: { cancel(): void } } | null = null
  /** Grows with each cancel, so that a microphone that is allowed later is turned off at once. */
  let attempt = 0

  const elapsedMs = () => Math.min(VOICE_MAX_MS, Math.round(time.now() - (capture?.startedAt ?? time.now())))
  const isRecording = () => getState().status === 'recording'

  function tick() {
    const isConnected = capture?.microphone.isConnected()
    const isFull = elapsedMs() === VOICE_MAX_MS
    if (isConnected && !isFull) return setState({ status: 'recording', elapsedMs: elapsedMs() })
    capture?.timer.cancel()
    capture?.microphone.pause()
    // The length freezes here in the state, since elapsedMs() would go on growing with the clock.
    setState({ status: isConnected ? 'full' : 'cut', elapsedMs: elapsedMs() })
  }

  function cancel() {
    attempt += 1
    capture?.timer.cancel()
    capture?.microphone.release()
    capture = null
    setState(IDLE)
  }

  async function start() {
    // A held capture blocks a new start, but after "denied" or "failed" it can be tried again.
    if (capture || getState().status === 'starting') return
    const own = attempt
    setState({ status: 'starting', elapsedMs: 0 })
    let microphone: Microphone | undefined
    try {
      microphone = await openMicrophone()
      // A cancel or finish while permission was pending has raised attempt, so this microphone
      // must not record.
      if (own !== attempt) return microphone.release()
      microphone.record()
      capture = { microphone, startedAt: time.now(), levels: [], timer: time.every(TICK_MS, tick) }
      tick()
    } catch (error) {
      // Reached with a microphone when record() throws; it would otherwise stay on.
      microphone?.release()
      // An outdated attempt must not overwrite the state of a newer one.
      if (own === attempt) setState({ status: isRefusal(error) ? 'denied' : 'failed', elapsedMs: 0 })
    }
  }

  /** Null when nothing was recorded, or the recording was cancelled meanwhile. */
  async function finish(): Promise<VoiceRecording | null> {
    const own = attempt
    const finished = capture
    // A recording cut at 2200 ms and finished seconds later still reports 2200.
    const durationMs = isRecording() ? elapsedMs() : getState().elapsedMs
    finished?.timer.cancel()
    const audio = await finished?.microphone.stop()
    // A cancel during the wait has already released the microphone and reset the state.
    if (own !== attempt) return null
    // The audio is complete. This turns the microphone off.
    cancel()
    return finished && audio?.blob.size ? { ...audio, durationMs, peaks: peaksOf(finished.levels) } : null
  }

  return {
    getState,
    subscribe,
    start,
    finish,
    cancel,
    level: () => (capture && isRecording() ? capture.microphone.level() : 0),
    noteLevel(value: number) {
      if (isRecording()) capture?.levels.push(value)
    },
  }
}
