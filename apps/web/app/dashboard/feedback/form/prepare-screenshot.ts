import { toStorableText } from '@zenqo/contracts/storable-text.ts'
import type { Screenshot } from '@zenqo/local-db/outbox/feedback/feedback-request.ts'

const MAX_BYTES = 5 * 1024 * 1024
const MAX_BASE64_LENGTH = 4 * Math.ceil(MAX_BYTES / 3)
const MAX_SIDE = 2000
const MAX_NAME_LENGTH = 150
const JPEG_QUALITY = 0.9
const SIGNATURES = { 'image/png': [137, 80, 78, 71, 13, 10, 26, 10], 'image/jpeg': [255, 216, 255] }

/** Scales the image down and encodes it again, which also drops its metadata. */
export async function prepareScreenshot(file: File): Promise<Screenshot> {
  const mediaType = file.type
  if ((mediaType !== 'image/png' && mediaType !== 'image/jpeg') || file.size > MAX_BYTES) {
    throw new Error('Choose one PNG or JPEG under 5 MB.')
  }
  const head = new Uint8Array(await file.slice(0, 8).arrayBuffer())
  if (SIGNATURES[mediaType].some((byte, index) => head[index] !== byte))
    throw new Error('Choose a PNG or JPEG screenshot.')

  const image = await createImageBitmap(file, { imageOrientation: 'from-image' })
  try {
    const scale = Math.min(1, MAX_SIDE / Math.max(image.width, image.height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(image.width * scale))
    canvas.height = Math.max(1, Math.round(image.height * scale))
    const context = canvas.getContext('2d')
    if (!context) throw new Error('This image could not be read. Try another screenshot.')
    context.drawImage(image, 0, 0, canvas.width, canvas.height)
    const [, data] = canvas.toDataURL(mediaType, JPEG_QUALITY).split(',')
    if (!data || data.length > MAX_BASE64_LENGTH) throw new Error('This screenshot is too large. Try a smaller image.')
    return { name: toStorableText(file.name, MAX_NAME_LENGTH), mediaType, data }
  } finally {
    image.close()
  }
}
