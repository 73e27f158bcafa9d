import type { ReactNode } from 'react'
import { useDeviceAppearance } from '../src/appearance/device-appearance-provider.tsx'
import { useTheme } from '../src/appearance/theme-provider.tsx'
import { Button } from '../src/buttons/button.tsx'

export type Scale = 'page' | 'dashboard'

/** Chooses the look in which everything below is shown. */
export function AppearanceBar({ scale, onScaleChange }: { scale: Scale; onScaleChange: (scale: Scale) => void }) {
  const { theme, themes, setTheme } = useTheme()
  const { textSize, setTextSize, reduceMotion, setReduceMotion } = useDeviceAppearance()
  return (
    <header className="sticky top-0 z-(--layer-raised) flex flex-wrap items-center gap-6 border-b border-hairline bg-canvas px-8 py-3">
      <h1 className="type-title-3">Gallery</h1>
      <Choice label="Theme" options={themes} value={theme} onChange={setTheme} />
      <Choice label="Text size" options={['default', 'large']} value={textSize} onChange={setTextSize} />
      <Choice label="Scale" options={['page', 'dashboard']} value={scale} onChange={onScaleChange} />
      <Choice
        label="Motion"
        options={['full', 'reduced']}
        value={reduceMotion ? 'reduced' : 'full'}
        onChange={motion => setReduceMotion(motion === 'reduced')}
      />
    </header>
  )
}

interface ChoiceProps<T extends string> {
  label: string
  options: readonly T[]
  value: T
  onChange: (value: T) => void
}

function Choice<T extends string>({ label, options, value, onChange }: ChoiceProps<T>): ReactNode {
  return (
    <div role="group" aria-label={label} className="flex">
      {options.map(option => (
        <Button
          key={option}
          size="sm"
          variant={option === value ? 'selected' : 'unselected'}
          aria-pressed={option === value}
          onClick={() => onChange(option)}
        >
          {option}
        </Button>
      ))}
    </div>
  )
}
