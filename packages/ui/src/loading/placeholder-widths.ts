/** Widths that make rows of placeholder bars uneven, as texts are. Numbers are pixels. */
export const PLACEHOLDER_WIDTHS = {
  inboxSender: [112, 86, 140, 98, 124],
  inboxSubject: [150, 210, 120, 180, 96],
  inboxPreview: [260, 200, 300, 180, 240],
  inboxTime: [22],
  threadBody: ['92%', '84%', '46%'],
  panelMeta: [130],
  panelValue: ['100%', '70%'],
  panelPair: [80, 60],
} as const satisfies Record<string, readonly [number | string, ...(number | string)[]]>

/** The width of a sequence's `index`-th bar. The sequence repeats in both directions. */
export function placeholderWidth(sequence: keyof typeof PLACEHOLDER_WIDTHS, index: number): number | string {
  const widths: readonly (number | string)[] = PLACEHOLDER_WIDTHS[sequence]
  return widths.at(index % widths.length)!
}
