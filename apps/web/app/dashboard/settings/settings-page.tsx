import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { useMatchedParams } from '../navigation/router.ts'
import { Page } from '../pieces/page.tsx'
import { SettingsConnections } from './integrations/settings-connections.tsx'

const TITLE = 'Settings'
const LATER = {
  icon: SEMANTIC_ICONS['navigation.settings'],
  title: 'Not here yet',
  body: 'This version has no settings for your profile, your card or your invitations.',
}

export default function SettingsPage() {
  const [section = 'integrations'] = useMatchedParams()['slug'] ?? []
  return <Page title={TITLE}>{section === 'integrations' ? <Integrations /> : <LaterSection />}</Page>
}

function LaterSection() {
  usePrimaryViewReady(true, 'empty')
  return <EmptyState variant="idle" {...LATER} />
}

const Integrations = () => (
  <div className="h-full overflow-y-auto">
    <div className="mx-auto max-w-170 px-6 pt-6 pb-12">
      <SettingsConnections />
    </div>
  </div>
)
