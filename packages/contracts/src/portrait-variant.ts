import { parseUrl } from './parse-url.ts'

/** Sides in pixels in which the server has each portrait. */
export const PORTRAIT_VARIANTS = [64, 128, 256, 512, 1200, 2048] as const

/** The address of the smallest portrait that is large enough; null when the address is not absolute. */
export function portraitVariantUrl(address: string | null | undefined, pixels: number): string | null {
  const url = parseUrl(address)
  if (!url) return null
  url.searchParams.set('size', String(PORTRAIT_VARIANTS.find(side => side >= pixels) ?? 2048))
  return url.href
}
