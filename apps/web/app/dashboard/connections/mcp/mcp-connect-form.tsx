import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { FormEvent } from 'react'
import { useMcpConnectForm } from './use-mcp-connect-form.ts'

const COPY = { label: 'App server URL', placeholder: 'Paste MCP URL', connect: 'Connect', connecting: 'Connecting…' }

export function McpConnectForm({ onConnect }: { onConnect(serverUrl: string): Promise<void> }) {
  const { serverUrl, working, message, parsed, change, connect } = useMcpConnectForm(onConnect)
  function submit(event: FormEvent) {
    event.preventDefault()
    void connect()
  }
  return (
    <form noValidate onSubmit={submit}>
      <div className="flex items-center gap-2">
        <Input
          inputMode="url"
          aria-label={COPY.label}
          placeholder={COPY.placeholder}
          autoCapitalize="none"
          autoCorrect="off"
          spellCheck={false}
          // Not disabled, which would drop the focus that the user needs to correct a refused address.
          readOnly={working}
          value={serverUrl}
          onChange={event => change(event.target.value)}
          className="min-w-0 flex-1"
        />
        <Button
          type="submit"
          size="lg"
          shape="form"
          variant={parsed.ok && !working ? 'primary' : 'secondary'}
          disabled={working}
          aria-disabled={!parsed.ok}
          className="aria-disabled:opacity-(--state-disabled-opacity)"
        >
          {working ? COPY.connecting : COPY.connect}
        </Button>
      </div>
      <FootLine {...message} />
    </form>
  )
}

export const FootLine = ({ text, error }: { text: string; error: boolean }) => (
  <p role={error ? 'alert' : 'status'} className={cn('type-caption mt-2', error ? 'text-danger' : 'text-ink-3')}>
    {text}
  </p>
)
