import { ConnectionsSection } from '../../connections/connections-section.tsx'
import { ViewActivity } from '../../navigation/retained-views.tsx'
import { useSettingsPanelActive, useSettingsViewLoaded } from '../frame/settings-panel.tsx'
import { SettingsLoadError, StatusLine, TRY_LATER } from '../parts/notices.tsx'
import { useSettingsProjection } from './use-settings-projection.ts'

const COPY = { loading: 'Loading connections…', failed: "Couldn't load your connections" }

/** The Integrations section of the settings. */
export function SettingsConnections() {
  const { data, loadFailed, load } = useSettingsProjection()
  const isShown = useSettingsPanelActive()
  useSettingsViewLoaded(data, loadFailed)
  if (!data && loadFailed) return <SettingsLoadError title={COPY.failed} body={TRY_LATER} onRetry={load} />
  if (!data) return <StatusLine>{COPY.loading}</StatusLine>
  // The controller learns from `Activity` that it is hidden: it then stops polling, and doesn't navigate.
  return (
    <ViewActivity active={isShown}>
      <ConnectionsSection {...data.connections} integrations={data.integrations} onReload={load} />
    </ViewActivity>
  )
}
