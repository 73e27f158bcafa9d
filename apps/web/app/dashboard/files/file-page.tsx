import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { useParam } from '../navigation/router.ts'
import { DocumentReader } from './reader/document-reader.tsx'
import { ReadingFrame } from './reader/reading-frame.tsx'
import { useOwnedDocument } from './use-documents.ts'

const OUTCOMES = { loading: 'empty', missing: 'empty', failed: 'error', ready: 'content' } as const
const NOTICES = {
  loading: null,
  missing: 'This file is not here.',
  failed: 'The file could not be loaded. Reload to try again.',
}

export default function FilePage() {
  const load = useOwnedDocument(useParam('id'))
  usePrimaryViewReady(load.state !== 'loading', OUTCOMES[load.state])
  if (load.state === 'ready') return <DocumentReader document={load.document} />
  return (
    <ReadingFrame>
      <p className="type-body text-ink-3">{NOTICES[load.state]}</p>
    </ReadingFrame>
  )
}
