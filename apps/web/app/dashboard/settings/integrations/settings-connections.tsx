import { Button } from '@zenqo/ui/buttons/button.tsx'
import { ConnectionsSection } from '../../connections/connections-section.tsx'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { SettingsCard, SettingsRow } from '../../pieces/settings-rows.tsx'
import { useSettingsProjection } from './use-settings-projection.ts'

const COPY = {
  loading: 'Loading connections…',
  failed: "Couldn't load your connections",
  advice: 'Something went wrong. Try again in a moment.',
  retry: 'Retry',
}

/** The Integrations section of the settings. */
export function SettingsConnections() {
  const { data, loadFailed, load } = useSettingsProjection()
  usePrimaryViewReady(data !== null || loadFailed, data ? 'content' : 'error')
  if (data) return <ConnectionsSection {...data.connections} integrations={data.integrations} onReload={load} />
  if (!loadFailed) {
    return (
      <p role="status" className="type-secondary px-1 text-ink-3">
        {COPY.loading}
      </p>
    )
  }
  return (
    <div role="alert">
      <SettingsCard>
        <SettingsRow label={COPY.failed} description={COPY.advice}>
          <Button variant="secondary" onClick={() => void load()}>
            {COPY.retry}
          </Button>
        </SettingsRow>
      </SettingsCard>
    </div>
  )
}
