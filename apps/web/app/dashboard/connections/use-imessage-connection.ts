/*
 * Reads the link on mount and whenever the scope changes, and lets the caller unlink. Unlinking
 * deletes and then reads again; that read both updates the view and helps decide whether the
 * unlinking worked.
 */
import { iMessageLinkSchema, type IMessageLink } from '@zenqo/contracts/settings/integrations.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { useCallback, useEffect, useState } from 'react'
import { IMESSAGE_LINK_PATH } from '../../sign-in/phone-flow/sign-in-api.ts'
import { succeeded } from './store/succeeded.ts'

export type IMessageConnection = ReturnType<typeof useIMessageConnection>

/** The link between the user's number and Qiro's texting. It is read again whenever the view is shown. */
export function useIMessageConnection() {
  const scope = useDashboardScope()
  const [link, setLink] = useState<IMessageLink | null>(null)
  // Must keep its identity while `scope` is unchanged: the effect below depends on it, and a new
  // function per render would fetch after each one.
  const refresh = useCallback(
    () =>
      callServer(IMESSAGE_LINK_PATH, {
        scope,
        headers: { accept: 'application/json' },
        schema: iMessageLinkSchema,
      }).then(
        current => {
          setLink(current)
          return current
        },
        // A failed refresh keeps the last good link.
        () => null,
      ),
    [scope],
  )
  useEffect(() => void refresh(), [refresh])

  async function unlink(): Promise<boolean> {
    const isAnswered = await succeeded(callServer(IMESSAGE_LINK_PATH, { scope, method: 'DELETE' }))
    const current = await refresh()
    // A DELETE whose answer was lost may still have taken effect, so a link now read with a null
    // phone counts as success. If the read failed too, `current?.phone` is undefined and the
    // result is false.
    return isAnswered || current?.phone === null
  }

  const linked = Boolean(link?.phone)
  return { link, linked, needsRelink: linked && link?.state === 'relink', refresh, unlink }
}
