import type { McpGrant } from '@zenqo/contracts/settings/integrations.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { useState } from 'react'
import { SettingsCard, SettingsRow } from '../../pieces/settings-rows.tsx'
import { succeeded } from '../store/succeeded.ts'

const REVOKE_PATH = '/api/settings/mcp-grants/revoke'

const COPY = {
  heading: 'Active grants',
  lede: 'Agents currently authorized to access Zenqo.',
  none: 'No active grants.',
  open: 'Revoke…',
  title: 'Revoke agent access?',
  effect: 'This agent will no longer be able to access your Zenqo workspace with this authorization.',
  failed: "Couldn't revoke access. Try again.",
  revoke: 'Revoke access',
  revoking: 'Revoking…',
}

function displayDate(iso: string): string {
  const date = new Date(iso)
  return Number.isNaN(date.getTime())
    ? ''
    : date.toLocaleDateString([], { month: 'short', day: 'numeric', year: 'numeric' })
}

export function McpGrantsPanel({ grants, onReload }: { grants: readonly McpGrant[]; onReload(): Promise<void> }) {
  const [choice, setChosen] = useState<{ grantId: string; status: 'asking' | 'revoking' | 'failed' } | null>(null)
  // The dialog goes with its grant, also when only the answer to the request was lost.
  const chosen = grants.some(({ grantId }) => grantId === choice?.grantId) ? choice : null

  async function revoke(grantId: string) {
    setChosen({ grantId, status: 'revoking' })
    const isRevoked = await succeeded(callServer(REVOKE_PATH, { body: { grantId } }))
    await onReload()
    setChosen(isRevoked ? null : { grantId, status: 'failed' })
  }

  return (
    <section aria-label={COPY.heading}>
      <h3 className="type-label text-ink-1">{COPY.heading}</h3>
      <p className="type-caption mt-1.5 mb-2.5 text-ink-3">{COPY.lede}</p>
      <SettingsCard>
        {grants.length === 0 && <p className="type-secondary p-4 text-ink-3">{COPY.none}</p>}
        {grants.map(({ grantId, clientId, scopes, grantedAt }) => (
          <SettingsRow
            key={grantId}
            label={clientId}
            description={
              <div className="type-caption mt-0.5">
                <p>{scopes.join(' · ')}</p>
                <p>Granted {displayDate(grantedAt)}</p>
              </div>
            }
          >
            <Button variant="secondary" size="sm" onClick={() => setChosen({ grantId, status: 'asking' })}>
              {COPY.open}
            </Button>
          </SettingsRow>
        ))}
      </SettingsCard>
      <ConfirmDialog
        open={chosen !== null}
        danger
        title={COPY.title}
        description={COPY.effect}
        confirmLabel={chosen?.status === 'revoking' ? COPY.revoking : COPY.revoke}
        pending={chosen?.status === 'revoking'}
        onConfirm={() => chosen && void revoke(chosen.grantId)}
        onCancel={() => setChosen(null)}
      >
        {chosen?.status === 'failed' && (
          <p role="alert" className="type-secondary text-danger">
            {COPY.failed}
          </p>
        )}
      </ConfirmDialog>
    </section>
  )
}
