import { useState } from 'react'
import { appMcpUrl } from './app-mcp-url.ts'

interface Message {
  text: string
  error: boolean
}

const IDLE: Message = { text: 'Connect any app so Qiro can work with it.', error: false }
const BY_REASON = {
  own: { text: 'That one’s ours. Paste another app’s.', error: false },
  empty: { text: 'Paste the app’s MCP URL first.', error: true },
  invalid: { text: 'That doesn’t look like a web address.', error: true },
}

function failureText(code: string | null, host: string): string {
  if (code === 'MCP_ALREADY_CONNECTED') return `${host} is already connected.`
  if (code === 'popup_blocked') return 'Allow popups for zenqo, then try again.'
  return `Couldn’t reach ${host}. Check the URL and try again.`
}

/** `onConnect` rejects with an error whose message is a code. */
export function useMcpConnectForm(onConnect: (serverUrl: string) => Promise<void>) {
  const [serverUrl, setServerUrl] = useState('')
  const [working, setWorking] = useState(false)
  const [message, setMessage] = useState(IDLE)
  const parsed = appMcpUrl(serverUrl, location.hostname)

  function refuseOwn() {
    setServerUrl('')
    setMessage(BY_REASON.own)
  }

  function change(value: string) {
    const next = appMcpUrl(value, location.hostname)
    if (!next.ok && next.reason === 'own') return refuseOwn()
    setServerUrl(value)
    setMessage(IDLE)
  }

  async function connect() {
    if (working) return
    if (!parsed.ok) return setMessage(BY_REASON[parsed.reason])
    setWorking(true)
    setMessage({ text: `Finding ${parsed.host}…`, error: false })
    try {
      await onConnect(parsed.url)
      change('')
    } catch (error) {
      const code = error instanceof Error ? error.message : null
      if (code === 'MCP_OWN_URL') refuseOwn()
      else setMessage({ text: failureText(code, parsed.host), error: true })
    }
    setWorking(false)
  }

  return { serverUrl, working, message, parsed, change, connect }
}
