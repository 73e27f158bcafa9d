/*
 * Renders the gallery's sticky header with four segmented controls. Theme, text size and motion
 * are read from and written to the appearance hooks, while the scale belongs to the parent and
 * comes and goes through props.
 */
import { useDeviceAppearance } from '../src/appearance/device-appearance-provider.tsx'
import { useTheme } from '../src/appearance/theme-provider.tsx'
import { SegmentedControl } from '../src/forms/segmented-control.tsx'

export type Scale = 'page' | 'dashboard'

const THEMES = [
  { id: 'system', label: 'System' },
  { id: 'light', label: 'Light' },
  { id: 'dark', label: 'Dark' },
]
const TEXT_SIZES = [
  { id: 'default', label: 'Default text' },
  { id: 'large', label: 'Large' },
] as const
/**
 * The literal ids make the control report 'page' or 'dashboard' rather than any string, as
 * onScaleChange requires.
 */
const SCALES = [
  { id: 'page', label: 'Page' },
  { id: 'dashboard', label: 'Dashboard' },
] as const
/**
 * These ids stand for a boolean: reduceMotion true shows 'reduced', and choosing 'full' sets it to
 * false. A third option would also be stored as false.
 */
const MOTIONS = [
  { id: 'full', label: 'Motion' },
  { id: 'reduced', label: 'Reduced' },
]

/** Chooses the look in which everything below is shown. */
export function AppearanceBar({ scale, onScaleChange }: { scale: Scale; onScaleChange: (scale: Scale) => void }) {
  const { theme, setTheme } = useTheme()
  const { textSize, setTextSize, reduceMotion, setReduceMotion } = useDeviceAppearance()
  return (
    <header className="sticky top-0 z-(--layer-raised) flex flex-wrap items-center gap-4 border-b border-hairline bg-canvas px-8 py-3">
      <h1 className="type-title-3 mr-auto">Gallery</h1>
      <SegmentedControl ariaLabel="Theme" options={THEMES} value={theme} onChange={setTheme} />
      <SegmentedControl ariaLabel="Text size" options={TEXT_SIZES} value={textSize} onChange={setTextSize} />
      <SegmentedControl ariaLabel="Scale" options={SCALES} value={scale} onChange={onScaleChange} />
      <SegmentedControl
        ariaLabel="Motion"
        options={MOTIONS}
        value={reduceMotion ? 'reduced' : 'full'}
        onChange={motion => setReduceMotion(motion === 'reduced')}
      />
    </header>
  )
}
