type TypeFamily = 'display' | 'sans'

interface TypeMetrics {
  readonly weight: number
  readonly sizePx: number
  /** Multiple of the size. */
  readonly lineHeight: number
  readonly family: TypeFamily
  readonly trackingEm: number
}

interface TypeRole {
  readonly default: TypeMetrics
  readonly large: TypeMetrics
  readonly numerals: 'normal' | 'tabular-nums'
  /** The text style that a native client uses for this role. */
  readonly nativeStyle: string
}

/** What each kind of text looks like. The style sheet's `--type-*` tokens hold the same values. */
export const typeRoles = {
  display: role([46, 52], { family: 'display', weight: 400, lineHeight: 1.04, trackingEm: -0.018 }, 'largeTitle'),
  statement: role([34, 40], { family: 'display', weight: 400, lineHeight: 1.08, trackingEm: -0.015 }, 'title'),
  'title-1': role([28, 32], { family: 'sans', weight: 700, lineHeight: 1.15, trackingEm: -0.02 }, 'title'),
  'title-2': role([22, 26], { family: 'sans', weight: 600, lineHeight: 1.2, trackingEm: -0.015 }, 'title2'),
  'title-3': role([17, 21], { family: 'sans', weight: 600, lineHeight: 1.3, trackingEm: -0.01 }, 'headline'),
  body: role([15, 19], { family: 'sans', weight: 400, lineHeight: 1.5, trackingEm: 0 }, 'subheadline'),
  row: role([15, 19], { family: 'sans', weight: 500, lineHeight: 1.35, trackingEm: 0 }, 'subheadline'),
  'row-dense': role([14, 17], { family: 'sans', weight: 500, lineHeight: 1.3, trackingEm: 0 }, 'footnote'),
  secondary: role([14, 17], { family: 'sans', weight: 400, lineHeight: 1.45, trackingEm: 0 }, 'footnote'),
  label: role([13, 16], { family: 'sans', weight: 600, lineHeight: 1, trackingEm: 0 }, 'footnote'),
  caption: role([12, 15], { family: 'sans', weight: 400, lineHeight: 1.35, trackingEm: 0 }, 'caption'),
  eyebrow: role([11, 13], { family: 'sans', weight: 500, lineHeight: 1, trackingEm: 0 }, 'caption2', 'tabular-nums'),
  meta: role([12, 15], { family: 'sans', weight: 400, lineHeight: 1.4, trackingEm: 0 }, 'caption', 'tabular-nums'),
  numeral: role(
    [64, 64],
    { family: 'sans', weight: 400, lineHeight: 1, trackingEm: -0.02 },
    'largeTitle',
    'tabular-nums',
  ),
} satisfies Record<string, TypeRole>

export type TypeRoleName = keyof typeof typeRoles

function role(
  [sizePx, largeSizePx]: [number, number],
  metrics: Omit<TypeMetrics, 'sizePx'>,
  nativeStyle: string,
  numerals: TypeRole['numerals'] = 'normal',
): TypeRole {
  return { default: { ...metrics, sizePx }, large: { ...metrics, sizePx: largeSizePx }, numerals, nativeStyle }
}
