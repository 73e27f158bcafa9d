import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import '../src/styles/ui.css'
import { initializeLocalTheme } from '../src/appearance/theme.ts'
import { Gallery } from './gallery.tsx'

initializeLocalTheme()
createRoot(document.getElementById('gallery')!).render(
  <StrictMode>
    <Gallery />
  </StrictMode>,
)
