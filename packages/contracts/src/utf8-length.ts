/** Bytes of the text in UTF-8. A lone surrogate takes three, as the character that replaces it. */
export function utf8ByteLength(text: string): number {
  return new TextEncoder().encode(text).length
}
