const SAMPLE_RATE = 8000
const PEAK_COUNT = 48

/** A hum that swells and fades like speech, as an 8-bit WAV file, with the peaks of its waveform. */
export function hum(seconds: number) {
  const length = seconds * SAMPLE_RATE
  const loudness = (position: number) => Math.abs(Math.sin(position * 17)) * Math.sin(position * Math.PI)
  const samples = Array.from(
    { length },
    (_, index) => 128 + 40 * loudness(index / length) * Math.sin((index * 2 * Math.PI * 220) / SAMPLE_RATE),
  )
  const header = Buffer.from('RIFF....WAVEfmt ....................data....')
  header.writeUInt32LE(36 + length, 4)
  header.writeUInt32LE(16, 16) // the size of the format chunk
  header.writeUInt16LE(1, 20) // PCM
  header.writeUInt16LE(1, 22) // mono
  header.writeUInt32LE(SAMPLE_RATE, 24)
  header.writeUInt32LE(SAMPLE_RATE, 28) // bytes a second
  header.writeUInt16LE(1, 32) // bytes a sample
  header.writeUInt16LE(8, 34) // bits a sample
  header.writeUInt32LE(length, 40)
  return {
    wav: Buffer.concat([header, Buffer.from(samples)]),
    peaks: Array.from({ length: PEAK_COUNT }, (_, index) => Math.round(100 * loudness(index / PEAK_COUNT))),
  }
}
