const REGIONAL_INDICATOR_A = 0x1f1e6

/** The country's flag emoji. */
export const flagOf = (code: string): string =>
  String.fromCodePoint(
    ...[...code.toUpperCase()].map(letter => REGIONAL_INDICATOR_A + letter.charCodeAt(0) - 'A'.charCodeAt(0)),
  )

let known: boolean | null = null

/** Whether this computer's fonts have flags. Where they don't, two boxes or letters stand for each. */
export function hasFlags(): boolean {
  return (known ??= drawsOneGlyph(flagOf('FR')))
}

function drawsOneGlyph(flag: string) {
  const context = document.createElement('canvas').getContext('2d')
  const widthOf = (text: string) => context?.measureText(text).width ?? 0
  return widthOf(flag) < 1.5 * widthOf([...flag][0]!)
}
