import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SettingsCard } from '../../pieces/settings-rows.tsx'
import { useSettingsViewReady } from '../frame/settings-panel.tsx'
import { ErrorLine, Note } from '../parts/notices.tsx'
import { useViewStore } from '../store/use-view-store.ts'
import { createAccountExport, type ExportState } from './account-export.ts'

const COPY = {
  lede: 'Download a copy of your saved Zenqo data, with a manifest that lists every included collection and field.',
  included:
    'Includes your contacts, notes, groups, goals, memories, settings, card, IRL history, tasks, conversations, calendar and saved mailbox history across workspaces you belong to. Removed connections do not hide retained messages.',
  excluded:
    'Credentials, other people’s private records, attachment files and drafts saved only on a device are excluded. The file contains private information. Keep it somewhere you trust.',
  preparing: 'Preparing your download… Large accounts may take a few minutes. Keep this page open.',
  saved: (filename: string, count: number) => `Saved ${filename} · ${count.toLocaleString()} records`,
  footnote:
    'JSON Lines (.jsonl) · one manifest, one record per line, and a verified completion summary. Ready downloads are cleared when you leave this page.',
}
const BUTTON_LABELS = {
  idle: 'Request export',
  preparing: 'Cancel export',
  failed: 'Try again',
  saved: 'Create a new export',
}

export function ExportDataSection() {
  const [{ status }, { request, cancel }] = useViewStore(createAccountExport)
  const isPreparing = status.kind === 'preparing'
  useSettingsViewReady(true)
  return (
    <>
      <SettingsCard>
        <div className="flex flex-col items-start gap-3 p-4">
          <p className="type-body px-1 text-ink-1">{COPY.lede}</p>
          <Note>{COPY.included}</Note>
          <Note>{COPY.excluded}</Note>
          <div aria-live="polite">
            <ExportStatus status={status} />
          </div>
          <Button variant={isPreparing ? 'secondary' : 'primary'} onClick={isPreparing ? cancel : request}>
            {BUTTON_LABELS[status.kind]}
          </Button>
        </div>
      </SettingsCard>
      <Note className="mt-3">{COPY.footnote}</Note>
    </>
  )
}

function ExportStatus({ status }: { status: ExportState }) {
  if (status.kind === 'idle') return null
  if (status.kind === 'failed') return <ErrorLine>{status.message}</ErrorLine>
  const text = status.kind === 'saved' ? COPY.saved(status.filename, status.totalRecords) : COPY.preparing
  return <Note className="text-ink-1">{text}</Note>
}
