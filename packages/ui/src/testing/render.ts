import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { onTestFinished } from 'vitest'
import '../styles/ui.css'

/** Shows a view in the page until the test is finished. The answer shows another in its place. */
export function render(view: ReactNode): (view: ReactNode) => void {
  const host = document.createElement('div')
  document.body.append(host)
  const root = createRoot(host)
  const show = (next: ReactNode) => flushSync(() => root.render(next))
  onTestFinished(() => {
    flushSync(() => root.unmount())
    host.remove()
  })
  show(view)
  return show
}
