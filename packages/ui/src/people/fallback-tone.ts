/** How a portrait without a picture is painted. The numbers choose colours of the style sheet. */
interface FallbackTone {
  /** Unsigned, 32 bits. */
  hash: number
  tone: number
  /** Lights one corner; never the tone itself. */
  glow: number
  corner: number
}

const TONES = 8
const CORNERS = 4

/** The same seed always gets the same colours. A blank one gets none. */
export function fallbackTone(seed: string | null | undefined): FallbackTone | null {
  const text = (seed ?? '').trim().toLowerCase()
  if (!text) return null
  const hash = fnv1a(new TextEncoder().encode(text))
  const tone = hash % TONES
  return { hash, tone, glow: (tone + 1 + ((hash >>> 3) % (TONES - 1))) % TONES, corner: (hash >>> 6) % CORNERS }
}

/** Attributes of the element that carries the colours. */
export function fallbackToneAttributes(seed: string | null | undefined) {
  const painted = fallbackTone(seed)
  if (!painted) return {}
  return {
    'data-fallback-tone': String(painted.tone),
    'data-fallback-glow': String(painted.glow),
    'data-fallback-corner': String(painted.corner),
  }
}

function fnv1a(bytes: Uint8Array): number {
  let hash = 0x811c9dc5
  for (const byte of bytes) hash = Math.imul(hash ^ byte, 0x01000193)
  return hash >>> 0
}
