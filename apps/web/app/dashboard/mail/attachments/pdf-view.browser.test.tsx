import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test, vi } from 'vitest'
import { PdfView } from './pdf-view.tsx'

vi.mock(import('./open-pdf.ts'), () => ({
  openPdf: async () => ({ numPages: 10_000_000, getPage: () => new Promise(() => {}) }) as never,
}))

test('pages are mounted only as far as the document is read', async () => {
  const pages = () => document.querySelectorAll('canvas').length
  const blob = new Blob()
  render(
    <div style={{ height: 300, display: 'flex' }}>
      <PdfView blob={blob} title="Drawings" fallback="Loading" onError={() => {}} />
    </div>,
  )
  await expect.poll(pages).toBe(100)
  const scroller = document.querySelector('[role=document]')!
  scroller.scrollTop = scroller.scrollHeight
  await expect.poll(pages).toBe(200)
})
