import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { Page } from '../pieces/page.tsx'
import { SearchButton } from '../pieces/search-button.tsx'

const COPY = { title: 'No files yet', body: 'Documents that Qiro writes for you appear here.' }

export default function FilesPage() {
  usePrimaryViewReady(true, 'empty')
  return (
    <Page title="Files" trailing={<SearchButton />}>
      <EmptyState variant="idle" icon={SEMANTIC_ICONS['navigation.files']} {...COPY} />
    </Page>
  )
}
