import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import '../src/styles/ui.css'
import { initializeLocalTheme } from '../src/appearance/theme.ts'
import { catalogue } from './catalogue.ts'
import { Gallery } from './gallery.tsx'

// "?only=lists/virtual-list" shows one component alone.
const only = new URLSearchParams(location.search).get('only')

initializeLocalTheme()
createRoot(document.getElementById('gallery')!).render(
  <StrictMode>
    <Gallery entries={catalogue.filter(entry => only === null || entry.id === only)} />
  </StrictMode>,
)
