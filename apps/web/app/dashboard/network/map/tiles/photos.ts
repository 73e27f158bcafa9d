import { sleep, type Time } from '@zenqo/contracts/time.ts'
import type { PortraitSourceResolver } from '@zenqo/ui/people/portrait-source.ts'
import { cached } from './cached.ts'
import { FACE_PX } from './marker-box.ts'

const DECODE_LIMIT = 2000
const TILE_PHOTO_WAIT_MS = 300

export type PhotoDecoder = ReturnType<typeof createPhotoDecoder>

const decodeImage = (src: string) => Object.assign(new Image(), { decoding: 'async', src }).decode()

/** Decodes portraits ahead of time, so that a marker appears with its face. */
export function createPhotoDecoder(resolver: PortraitSourceResolver | null, time: Time) {
  const results = new Map<string, Promise<boolean>>()

  async function decode(source: string): Promise<boolean> {
    if (!resolver?.accepts(source)) return decodeImage(source).then(() => true)
    // The size that the avatar will ask for, so that it finds the same address.
    const resource = await resolver.load(
      source,
      Math.ceil(FACE_PX * (devicePixelRatio || 1)),
      new AbortController().signal,
    )
    if (resource) await decodeImage(resource.src).finally(resource.release)
    return resource !== null
  }

  /** False for a photo that can't be shown; that result is cached too. */
  function decodePhoto(url: string | null): Promise<boolean> {
    const source = url?.trim()
    if (!source) return Promise.resolve(false)
    const result = cached(results, source, () => decode(source).catch(() => false))
    if (results.size > DECODE_LIMIT) results.delete(results.keys().next().value!)
    return result
  }

  return {
    decodePhoto,
    /** A slow photo holds its marker back only briefly. */
    whenTileReady: (firstPhotoUrl: string | null, waitMs = TILE_PHOTO_WAIT_MS): Promise<unknown> =>
      Promise.race([decodePhoto(firstPhotoUrl), sleep(time, waitMs)]),
  }
}
