import type { AppInfo } from '@zenqo/contracts/desktop/app-info.ts'
import { use } from 'react'

const COPY = {
  title: 'Zenqo',
  noHost: 'Open this page in the Zenqo application.',
  labels: { appName: 'Application', appVersion: 'Version', platform: 'Platform', origin: 'Served from' },
}

/** Shows what the host answered, until there is a sign-in to show. */
export function Welcome({ appInfo }: { appInfo: Promise<AppInfo | null> }) {
  const info = use(appInfo)
  return (
    <main className="grid min-h-dvh place-content-center gap-6">
      <h1 className="type-display">{COPY.title}</h1>
      {info ? (
        <dl className="grid grid-cols-[auto_1fr] gap-x-8 gap-y-2">
          <Fact label={COPY.labels.appName} value={info.appName} />
          <Fact label={COPY.labels.appVersion} value={info.appVersion} />
          <Fact label={COPY.labels.platform} value={info.platform} />
          <Fact label={COPY.labels.origin} value={info.origin} />
        </dl>
      ) : (
        <p className="text-ink-3">{COPY.noHost}</p>
      )}
    </main>
  )
}

function Fact({ label, value }: { label: string; value: string }) {
  return (
    <>
      <dt className="text-ink-3">{label}</dt>
      <dd>{value}</dd>
    </>
  )
}
