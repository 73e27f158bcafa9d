import { useState } from 'react'
import { DeviceAppearanceProvider } from '../src/appearance/device-appearance-provider.tsx'
import { ThemeProvider } from '../src/appearance/theme-provider.tsx'
import { cn } from '../src/styles/class-names.ts'
import { focusRing } from '../src/styles/focus-ring.ts'
import { AppearanceBar, type Scale } from './appearance-bar.tsx'
import type { Entry } from './catalogue.ts'

/** The workbench of the kit: every component in each variant and state, in the look chosen at the top. */
export function Gallery({ entries }: { entries: readonly Entry[] }) {
  const [scale, setScale] = useState<Scale>('page')
  return (
    <ThemeProvider disableTransitionOnChange>
      <DeviceAppearanceProvider>
        <div className={cn('min-h-screen bg-canvas', scale === 'dashboard' && 'zenqo-dashboard')}>
          <AppearanceBar scale={scale} onScaleChange={setScale} />
          <div className="mx-auto flex max-w-6xl gap-10 px-8 py-8">
            <Contents entries={entries} />
            <main className="min-w-0 flex-1 space-y-16">
              {entries.map(entry => (
                <ComponentSection key={entry.id} entry={entry} />
              ))}
            </main>
          </div>
        </div>
      </DeviceAppearanceProvider>
    </ThemeProvider>
  )
}

function Contents({ entries }: { entries: readonly Entry[] }) {
  const groups = [...new Set(entries.map(entry => entry.group))]
  return (
    <nav aria-label="Components" className="sticky top-20 h-[calc(100vh-6rem)] w-44 shrink-0 space-y-6 overflow-y-auto">
      {groups.map(group => (
        <div key={group} className="space-y-1">
          <p className="section-label">{group}</p>
          {entries
            .filter(entry => entry.group === group)
            .map(entry => (
              <a
                key={entry.id}
                href={`#${entry.id}`}
                className={cn('block rounded-sm py-1 text-sm text-ink-2 hover:text-ink-1', focusRing)}
              >
                {entry.title}
              </a>
            ))}
        </div>
      ))}
    </nav>
  )
}

function ComponentSection({ entry }: { entry: Entry }) {
  return (
    <section id={entry.id} aria-labelledby={`${entry.id}-title`} className="scroll-mt-20 space-y-5">
      <h2 id={`${entry.id}-title`} className="page-title">
        {entry.title}
      </h2>
      {entry.examples.map(({ title, View }) => (
        <figure key={title} data-example={title} className="space-y-2">
          <figcaption className="text-xs text-ink-3">{title}</figcaption>
          <div className="rounded-lg border border-hairline p-5">
            <View />
          </div>
        </figure>
      ))}
    </section>
  )
}
