import { levelOfSamples } from './levels.ts'

const VOICE_MIME_TYPES = ['audio/webm;codecs=opus', 'audio/mp4', 'audio/webm']
const AUDIO_BITS_PER_SECOND = 64_000
const ANALYSER_SAMPLES = 1024

export interface Microphone {
  record(): void
  /** False once it was unplugged or went out of reach, which ends its recording. */
  isConnected(): boolean
  level(): number
  pause(): void
  /** Ends the recording and returns its audio. */
  stop(): Promise<{ blob: Blob; mime: string }>
  /** Turns the microphone off, also in mid-recording. */
  release(): void
}

/** Asks for the microphone. Throws when it is refused, missing, or no format can be recorded. */
export async function openMicrophone(): Promise<Microphone> {
  const mimeType = VOICE_MIME_TYPES.find(type => globalThis.MediaRecorder?.isTypeSupported(type))
  if (!mimeType) throw new Error('No audio format can be recorded.')
  const audio = { channelCount: 1, echoCancellation: true, noiseSuppression: true }
  const stream = await navigator.mediaDevices.getUserMedia({ audio })
  try {
    return wrapStream(stream, mimeType)
  } catch (error) {
    stopTracks(stream)
    throw error
  }
}

const stopTracks = (stream: MediaStream) => stream.getTracks().forEach(track => track.stop())

function wrapStream(stream: MediaStream, mimeType: string): Microphone {
  const recorder = new MediaRecorder(stream, { mimeType, audioBitsPerSecond: AUDIO_BITS_PER_SECOND })
  const chunks: Blob[] = []
  recorder.addEventListener('dataavailable', ({ data }) => chunks.push(data))
  const stopped = new Promise(resolve => recorder.addEventListener('stop', resolve))

  const graph = new AudioContext()
  const analyser = new AnalyserNode(graph, { fftSize: ANALYSER_SAMPLES })
  graph.createMediaStreamSource(stream).connect(analyser)
  const samples = new Uint8Array(ANALYSER_SAMPLES)

  return {
    record: () => recorder.start(),
    isConnected: () => recorder.state !== 'inactive',
    level() {
      analyser.getByteTimeDomainData(samples)
      return levelOfSamples(samples)
    },
    pause() {
      if (recorder.state === 'recording') recorder.pause()
    },
    async stop() {
      const mime = recorder.mimeType || 'audio/webm'
      recorder.stop()
      await stopped
      return { blob: new Blob(chunks, { type: mime }), mime }
    },
    release() {
      recorder.stop()
      stopTracks(stream)
      // It fails only when the graph is closed already.
      graph.close().catch(() => {})
    },
  }
}
