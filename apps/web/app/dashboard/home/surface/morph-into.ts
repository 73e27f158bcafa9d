import { flushSync } from 'react-dom'

const MORPH_NAME = 'home-ask'
const MORPH_CLASS = 'zenqo-home-morph'
const REDUCED_FADE_MS = 150

/** Runs `update`, and shows the change as `from` turning into `to`. */
export function morphInto(from: HTMLElement, to: HTMLElement | null, update: () => void): void {
  const root = document.documentElement
  if (!to || root.dataset.motion === 'reduced') {
    update()
    to?.animate({ opacity: [0.4, 1] }, { duration: REDUCED_FADE_MS, easing: 'ease-out' })
    return
  }

  root.classList.add(MORPH_CLASS)
  from.style.viewTransitionName = MORPH_NAME
  const transition = document.startViewTransition(() => {
    from.style.viewTransitionName = ''
    to.style.viewTransitionName = MORPH_NAME
    flushSync(update)
  })
  const cleanUp = () => {
    for (const element of [from, to]) element.style.viewTransitionName = ''
    root.classList.remove(MORPH_CLASS)
  }
  // A skipped transition still runs the update.
  transition.ready.catch(() => {})
  transition.finished.then(cleanUp, cleanUp)
}
