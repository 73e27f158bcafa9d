/*
 * Uploads recordings for voice messages and dictation, and sorts each answer into heard, no speech
 * or failed. Both go through postRecording, which gives null for a recording of unusable size or a
 * failed call, so callers see an outcome instead of a rejection. Duration and levels are brought
 * within bounds before they are sent.
 */
import { record } from '@zenqo/contracts/json.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'

export const VOICE_UPLOAD_MAX_BYTES = 10 * 1024 * 1024
export const VOICE_MAX_MS = 300_000
export const VOICE_PEAK_COUNT = 48
/** The answer comes only after the whole recording is transcribed. */
const TRANSCRIPTION_TIMEOUT_MS = 180_000

export interface VoiceRecording {
  blob: Blob
  /** The recorder's media type, such as "audio/webm;codecs=opus". */
  mime: string
  /**
   * As recorded, and possibly over the limit; it is bounded on upload.
   */
  durationMs: number
  /** Levels from 0 to 100. */
  peaks: readonly number[]
}

type NotHeard = { kind: 'no_speech' | 'failed' }
export type HeardVoice = { kind: 'heard'; inputId: string; transcript: string; durationSeconds: number }
export type VoiceUpload = HeardVoice | NotHeard

/**
 * An object, because null already means that no words were heard.
 */
export const DICTATION_FAILED = { failed: true } as const

/**
 * Rounds first, then clamps: 130.6 between 0 and 100 becomes 131, then 100. A missing or infinite
 * value becomes the minimum.
 */
const wholeNumber = (value: number | undefined, min: number, max: number) =>
  value !== undefined && Number.isFinite(value) ? Math.min(Math.max(Math.round(value), min), max) : min

export const voiceDurationMs = (durationMs: number) => wholeNumber(durationMs, 1, VOICE_MAX_MS)

/**
 * The length is fixed: two levels are followed by 46 zeros, and levels after the 48th are dropped.
 */
export const voicePeaks = (peaks: readonly number[]) =>
  Array.from({ length: VOICE_PEAK_COUNT }, (_, index) => wholeNumber(peaks[index], 0, 100))

const voiceFileName = (mime: string) => (/^audio\/mp4/i.test(mime) ? 'voice.m4a' : 'voice.webm')

/**
 * The file's type loses its parameters: "audio/webm;codecs=opus" becomes "audio/webm".
 */
const voiceFile = ({ blob, mime }: VoiceRecording) =>
  new File([blob], voiceFileName(mime), { type: mime.split(';')[0] ?? '' })

/** Returns the server's answer, or null when the recording could not be delivered. */
async function postRecording(path: string, recording: VoiceRecording, fields: Record<string, string> = {}) {
  // A recording of exactly the maximum size is still sent.
  if (recording.blob.size === 0 || recording.blob.size > VOICE_UPLOAD_MAX_BYTES) return null
  const body = new FormData()
  body.set('file', voiceFile(recording))
  body.set('durationMs', String(voiceDurationMs(recording.durationMs)))
  for (const [name, value] of Object.entries(fields)) body.set(name, value)
  return callServer(path, { body, timeoutMs: TRANSCRIPTION_TIMEOUT_MS }).then(record, () => null)
}

export async function uploadVoiceMessage(recording: VoiceRecording): Promise<VoiceUpload> {
  const fields = { source: 'voice_message', peaks: JSON.stringify(voicePeaks(recording.peaks)) }
  const answer = (await postRecording('/api/qiro/inputs', recording, fields)) ?? {}
  const { id, status, reason } = record(answer.input) ?? {}
  // Comes before the check for a transcript, which would turn silence into a failure.
  if (reason === 'audio_no_speech') return { kind: 'no_speech' }
  const transcript = typeof answer.transcript === 'string' ? answer.transcript.trim() : ''
  if (status !== 'read' || !transcript || typeof id !== 'string') return { kind: 'failed' }
  const measured = answer.durationSeconds
  // The server's measure wins if it is above zero. Otherwise a recording of 400000 ms counts as
  // 300 seconds.
  const durationSeconds =
    typeof measured === 'number' && measured > 0 ? measured : voiceDurationMs(recording.durationMs) / 1000
  return { kind: 'heard', inputId: id, transcript, durationSeconds }
}

export async function dictate(recording: VoiceRecording): Promise<{ kind: 'heard'; text: string } | NotHeard> {
  const text = (await postRecording('/api/qiro/transcribe', recording))?.text
  if (typeof text !== 'string') return { kind: 'failed' }
  // A blank text means silence here, while a voice message with a blank transcript counts as
  // failed.
  return text.trim() ? { kind: 'heard', text: text.trim() } : { kind: 'no_speech' }
}

/** The dictated words; null when the recording held none. */
export async function dictationOutcome(recording: VoiceRecording): Promise<string | null | typeof DICTATION_FAILED> {
  const dictation = await dictate(recording)
  if (dictation.kind === 'heard') return dictation.text
  return dictation.kind === 'failed' ? DICTATION_FAILED : null
}
