/** The moment that an orb shows to people who prefer no motion. */
export const STILL_SECONDS = 0.6

interface OrbRun {
  canvas: HTMLCanvasElement
  /** Draws the picture of an instant, in seconds since the page's time origin. */
  draw: (seconds: number) => void
  /** Whether to show the picture of this moment and leave it at that. */
  paused: boolean
}

/** Redraws an orb on every display frame while it can be seen. The answer stops it. */
export function runOrb({ canvas, draw, paused }: OrbRun): () => void {
  let pending: number | null = null
  let inView = true

  const drawNow = () => draw(performance.now() / 1000)
  const step = () => {
    pending = requestAnimationFrame(step)
    drawNow()
  }
  const update = () => {
    const runs = inView && !document.hidden && !paused
    if (runs) pending ??= requestAnimationFrame(step)
    else if (pending !== null) {
      cancelAnimationFrame(pending)
      pending = null
    }
  }

  drawNow()
  const observer = new IntersectionObserver(entries => {
    inView = entries.at(-1)?.isIntersecting ?? inView
    update()
  })
  observer.observe(canvas)
  document.addEventListener('visibilitychange', update)

  return () => {
    observer.disconnect()
    document.removeEventListener('visibilitychange', update)
    if (pending !== null) cancelAnimationFrame(pending)
  }
}
