import { iMessageLinkSchema, type IMessageLink } from '@zenqo/contracts/settings/integrations.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { useCallback, useEffect, useState } from 'react'
import { succeeded } from './store/succeeded.ts'

const IMESSAGE_LINK_PATH = '/api/channels/imessage/link'

export type IMessageConnection = ReturnType<typeof useIMessageConnection>

/** The link between the user's number and Qiro's texting. It is read again whenever the view is shown. */
export function useIMessageConnection() {
  const scope = useDashboardScope()
  const [link, setLink] = useState<IMessageLink | null>(null)
  const refresh = useCallback(
    () =>
      callServer(IMESSAGE_LINK_PATH, { scope, headers: { accept: 'application/json' }, schema: iMessageLinkSchema })
        // A failed refresh keeps the last good link.
        .then(setLink, () => {}),
    [scope],
  )
  useEffect(() => void refresh(), [refresh])

  async function unlink(): Promise<boolean> {
    const isUnlinked = await succeeded(callServer(IMESSAGE_LINK_PATH, { scope, method: 'DELETE' }))
    if (isUnlinked) await refresh()
    return isUnlinked
  }

  const linked = Boolean(link?.phone)
  return { link, linked, needsRelink: linked && link?.state === 'relink', refresh, unlink }
}
