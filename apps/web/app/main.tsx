import { ThemeProvider } from '@zenqo/ui/appearance/theme-provider.tsx'
// Keeps the second click of a double click from what lies underneath.
import '@zenqo/ui/buttons/single-click.ts'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { logUnlessRouteControl } from './dashboard/navigation/route-control.ts'
import { finishSignOut, SIGN_OUT_KEY } from './session/ending/remove-user-data.ts'
import { readSession } from './session/identity/auth-client.ts'
import { installAccountExport } from './start/account-export.ts'
import { installApiProxy } from './start/api/install-api-proxy.ts'
import { Bootstrap } from './start/bootstrap.tsx'
import { openShellGate } from './start/gate/shell-gate.ts'
import { findHost } from './start/page-host.ts'
// Stops a page that was built with bad settings.
import './window/client-env.ts'

const host = findHost()
installApiProxy({ host, accessToken: async () => (await readSession())?.access_token ?? null })
installAccountExport({ host, readSession })

function showPage() {
  const root = document.getElementById('root')
  if (!root) return
  createRoot(root, { onCaughtError: logUnlessRouteControl }).render(
    <StrictMode>
      <ThemeProvider disableTransitionOnChange>
        <Bootstrap gate={openShellGate(host)} />
      </ThemeProvider>
    </StrictMode>,
  )
}

// Not awaited at the top level: the build would cut the first scripts into many more files.
const ending = localStorage.getItem(SIGN_OUT_KEY)
  ? import('./session/ending/sign-out.ts').then(({ resumeSignOut }) => resumeSignOut())
  : finishSignOut()
void ending.finally(showPage)
