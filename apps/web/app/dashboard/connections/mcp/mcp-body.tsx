import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { DialogDescription, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useState, type ReactNode } from 'react'
import { RowBody, SETTINGS_CARD } from '../../pieces/settings-rows.tsx'
import { ConnectionTile } from '../connection-tile.tsx'
import { CheckIcon, CopyIcon, ExternalIcon } from '../icons.tsx'
import { succeeded } from '../store/succeeded.ts'
import { ROW_BUTTON } from '../views/row-button.ts'
import { FootLine, McpConnectForm } from './mcp-connect-form.tsx'

const MCP_SERVER_URL = `${API_ORIGIN}/api/mcp`

const MCP_CLIENTS = [
  {
    id: 'claude',
    name: 'Claude',
    href: 'https://claude.ai/settings/connectors',
    how: 'Settings › Connectors › Add custom connector. Name it zenqo and paste your zenqo URL.',
  },
  {
    id: 'chatgpt',
    name: 'ChatGPT',
    href: 'https://chatgpt.com/#settings/Connectors',
    how: 'Turn on developer mode, then Settings › Connectors › Create. Name it zenqo and paste your zenqo URL.',
  },
]

const COPY = {
  title: 'MCP server',
  lede: 'Introduce your AI to zenqo or vice versa.',
  ownUrl: 'MCP',
  copy: 'Copy URL',
  notAdmitted: 'Remote access is not on for your account yet. These steps work once it is.',
  forQiro: 'Apps for Qiro',
  aiApps: 'AI apps',
}
const COPY_STATUS = {
  idle: 'Click to copy, then add it to your AI app below.',
  copied: 'Copied. Paste it into your AI app below.',
  failed: 'Could not copy. Try again.',
}

export interface McpBodyProps {
  remoteAdmitted: boolean
  /** Shown at the bottom. */
  legacy: ReactNode
  onConnectApp(serverUrl: string): Promise<void>
}

/** MCP in both directions: the product's address for AI apps, and other apps' addresses for Qiro. */
export const McpBody = ({ remoteAdmitted, legacy, onConnectApp }: McpBodyProps) => (
  <div className="flex flex-col gap-6 p-6">
    <div>
      <DialogTitle>{COPY.title}</DialogTitle>
      <DialogDescription className="mt-1">{COPY.lede}</DialogDescription>
    </div>
    <Labelled label={COPY.ownUrl}>
      <OwnUrl />
      {!remoteAdmitted && <p className="type-caption mt-1 text-warning">{COPY.notAdmitted}</p>}
    </Labelled>
    <Labelled label={COPY.forQiro}>
      <McpConnectForm onConnect={onConnectApp} />
    </Labelled>
    <Labelled label={COPY.aiApps}>
      <div className={SETTINGS_CARD}>
        {MCP_CLIENTS.map(({ id, name, href, how }, index) => (
          <a key={id} href={href} target="_blank" rel="noreferrer" aria-label={`Open ${name}`} className={ROW_BUTTON}>
            <ConnectionTile kind="assistant" assistant={name} />
            <RowBody index={index}>
              <span className="min-w-0 flex-1 py-3">
                <span className="type-row-dense block">{name}</span>
                <span className="type-caption mt-0.5 block text-ink-3">{how}</span>
              </span>
              <ExternalIcon className="mr-4 shrink-0 text-ink-3" />
            </RowBody>
          </a>
        ))}
      </div>
    </Labelled>
    {legacy}
  </div>
)

const Labelled = ({ label, children }: { label: string; children: ReactNode }) => (
  <section aria-label={label}>
    <h3 className="type-label mb-2.5 text-ink-1">{label}</h3>
    {children}
  </section>
)

function OwnUrl() {
  const [status, setStatus] = useState<keyof typeof COPY_STATUS>('idle')
  async function copy() {
    setStatus((await succeeded(navigator.clipboard.writeText(MCP_SERVER_URL))) ? 'copied' : 'failed')
  }
  return (
    <>
      <button
        type="button"
        aria-label={COPY.copy}
        onClick={() => void copy()}
        className={cn(
          'type-secondary flex h-10 w-full items-center justify-between rounded-md bg-(--connect-pill) px-3 text-ink-1',
          focusRing,
        )}
      >
        {MCP_SERVER_URL.replace('https://', '')}
        {status === 'copied' ? <CheckIcon className="text-brand" /> : <CopyIcon className="text-ink-3" />}
      </button>
      <FootLine text={COPY_STATUS[status]} error={status === 'failed'} />
    </>
  )
}
