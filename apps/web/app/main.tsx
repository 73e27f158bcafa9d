import { initializeLocalTheme } from '@zenqo/ui/appearance/theme.ts'
import { StrictMode, Suspense } from 'react'
import { createRoot } from 'react-dom/client'
import './styles.css'
import { Welcome } from './welcome.tsx'

initializeLocalTheme()
const appInfo = globalThis.zenqoDesktop?.getAppInfo() ?? Promise.resolve(null)

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <Suspense>
      <Welcome appInfo={appInfo} />
    </Suspense>
  </StrictMode>,
)
