/**
 * Shows colours as labelled samples. Each string is both the visible text and the name of a CSS
 * custom property, so "ink-1" is drawn with var(--ink-1) and a misspelt name would lose its
 * colour.
 */
const INKS = ['ink-1', 'ink-2', 'ink-3', 'ink-4', 'ink-5', 'brand', 'warning', 'danger', 'activity']
const FILLS = [
  'canvas',
  'surface-0',
  'surface-1',
  'surface-2',
  'surface-3',
  'shell',
  'tab-pill',
  'brand-tint',
  'danger-tint',
]

export const Fills = () => <FillSwatches />

export const Inks = () => (
  <ul className="grid grid-cols-3 gap-3">
    {INKS.map(ink => (
      <li key={ink} className="text-sm" style={{ color: `var(--${ink})` }}>
        {ink}
      </li>
    ))}
  </ul>
)

/**
 * The same swatches as in Fills: var() resolves where it is used, so a property that panel-shaded
 * redefines shows its new value here.
 */
export const ShadedPanel = () => (
  <div className="panel-shaded rounded-lg p-4">
    <FillSwatches />
  </div>
)

const FillSwatches = () => (
  <ul className="grid grid-cols-3 gap-3">
    {FILLS.map(fill => (
      <li
        key={fill}
        className="rounded-md border border-hairline-strong p-3 text-sm text-ink-2"
        style={{ backgroundColor: `var(--${fill})` }}
      >
        {fill}
      </li>
    ))}
  </ul>
)
