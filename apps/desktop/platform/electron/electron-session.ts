import { join } from 'node:path'
import type { Session, WebContents } from 'electron'
import type { HookedRequest, PermissionRequest, RequestVerdict, ShellSession, WebContent } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'
import { sendRequest } from './electron-request.ts'

export function createElectronSession(
  session: Session,
  partition: string,
  around: { bridgeDirectory: string; contentOf: (contents: WebContents) => WebContent },
): ShellSession {
  // Gives the window's own bridge script, which runs after it, its `shellMessages`.
  session.registerPreloadScript({ type: 'frame', filePath: join(around.bridgeDirectory, 'shell-messages.js') })

  // By default every check passes, and LinkedIn's page would see granted permissions and device names.
  session.setPermissionCheckHandler((_contents, _permission, origin) => origin.startsWith('app:'))

  const onRequestCompleted = createShellEvent<{ url: string; method: string; status: number }>()
  session.webRequest.onCompleted(({ url, method, statusCode }) =>
    onRequestCompleted.fire({ url, method, status: statusCode }),
  )
  return {
    partition,
    get userAgent() {
      return session.getUserAgent()
    },
    setUserAgent: userAgent => session.setUserAgent(userAgent),
    handleScheme(scheme, handler) {
      if (session.protocol.isProtocolHandled(scheme)) session.protocol.unhandle(scheme)
      session.protocol.handle(scheme, async ({ url }) => {
        const { status, headers, body } = await handler(url)
        return new Response(typeof body === 'string' ? body : new Uint8Array(body), { status, headers })
      })
    },
    setPermissionHandler: handler =>
      session.setPermissionRequestHandler((contents, permission, answer, details) => {
        const request: PermissionRequest = {
          permission,
          content: around.contentOf(contents),
          isMainFrame: details.isMainFrame,
          requestingUrl: details.requestingUrl,
          ...('securityOrigin' in details && details.securityOrigin && { securityOrigin: details.securityOrigin }),
          ...('mediaTypes' in details && details.mediaTypes && { mediaTypes: details.mediaTypes }),
        }
        handler(request).then(answer, () => answer(false))
      }),
    setRequestHook: hook =>
      session.webRequest.onBeforeSendHeaders(({ url, method, resourceType, requestHeaders }, answer) =>
        answer(obey(hook({ url, method, resourceType, headers: requestHeaders }))),
      ),
    onRequestCompleted,
    async cookies(url) {
      const cookies = await session.cookies.get({ url })
      return cookies.map(
        ({ name, value, domain = '', path = '/', secure = false, httpOnly = false, expirationDate }) => ({
          name,
          value,
          domain,
          path,
          secure,
          httpOnly,
          ...(expirationDate !== undefined && { expiresAt: expirationDate }),
        }),
      )
    },
    clearCache: () => session.clearCache(),
    clearDatabases: () => session.clearStorageData({ storages: ['indexdb'] }),
    clearLocalStorage: () => session.clearStorageData({ storages: ['localstorage'] }),
    async clearStorage() {
      await session.clearStorageData()
      await session.clearCache()
      // Otherwise a crash within half a minute brings the cookies back.
      await session.cookies.flushStore()
    },
    flushCookies: () => session.cookies.flushStore(),
    request: request => sendRequest(session, request),
  }
}

function obey(verdict: RequestVerdict): { cancel?: boolean; requestHeaders?: HookedRequest['headers'] } {
  if (verdict.kind === 'cancel') return { cancel: true }
  return verdict.kind === 'rewrite' ? { requestHeaders: verdict.headers } : {}
}
