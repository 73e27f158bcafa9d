import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { after } from '@zenqo/ui/loading/after.ts'
import { useEffect, useState, type ComponentType } from 'react'

/** Time for a frame or two. */
const LAYOUT_MS = 50

/**
 * The first screen takes several times as long to render as any later one: its code is compiled, and its typefaces, styles
 * and time zone are used for the first time. So a made-up one is laid out unseen while the database opens.
 */
export function Rehearsal() {
  const isOpening = useLocalDb().status === 'opening'
  const [sample, setSample] = useState<{ Screen: ComponentType } | null>(null)
  useEffect(() => {
    loadSample().then(setSample, () => {})
  }, [])
  useEffect(() => (sample ? after(LAYOUT_MS, () => setSample(null)) : undefined), [sample])
  if (!sample || !isOpening) return null
  return (
    <div inert className="invisible fixed inset-0">
      <sample.Screen />
    </div>
  )
}

async function loadSample() {
  const style = getComputedStyle(document.documentElement)
  const faces = ['--font-sans', '--font-display'].map(face =>
    document.fonts.load(`1em ${style.getPropertyValue(face)}`),
  )
  const [{ SampleScreen }] = await Promise.all([import('./sample-screen.tsx'), ...faces])
  return { Screen: SampleScreen }
}
