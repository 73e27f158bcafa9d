import { createHash } from 'node:crypto'

/** Of the text's UTF-8 bytes, in lower-case hexadecimal. */
export const sha256Hex = (text: string) => createHash('sha256').update(text).digest('hex')

/** Enough to tell whether something has changed. */
export const shortDigest = (text: string) => sha256Hex(text).slice(0, 16)
