import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'

/** Of A4, until a page's own size is known. */
const DEFAULT_ASPECT = 595 / 842
/** Not all pages are mounted at once: a file of some kilobytes can claim to have millions. */
const PAGE_BATCH = 100
/** Bounds the canvas of a page with absurd proportions. */
const MAX_CANVAS_HEIGHT = 8192

interface PdfViewProps {
  blob: Blob
  title: string
  /** Shown while the document is parsed. */
  fallback: ReactNode
  onError: () => void
}

/** Paints a PDF's pages on canvases, since the page's policy allows neither frames nor embeds. */
export function PdfView({ blob, title, fallback, onError }: PdfViewProps) {
  const [pdf, setPdf] = useState<PDFDocumentProxy | null>(null)
  const [mountedPages, setMountedPages] = useState(PAGE_BATCH)
  const reportError = useEffectEvent(onError)
  useEffect(() => {
    const controller = new AbortController()
    const { signal } = controller
    import('./open-pdf.ts')
      .then(({ openPdf }) => openPdf(blob, signal))
      .then(opened => signal.aborted || setPdf(opened))
      .catch(() => signal.aborted || reportError())
    return () => {
      controller.abort()
      setPdf(null)
      setMountedPages(PAGE_BATCH)
    }
  }, [blob])

  if (!pdf) return fallback
  return (
    <div
      role="document"
      aria-label={title}
      tabIndex={0}
      className={`size-full space-y-4 overflow-y-auto p-6 ${focusRing}`}
    >
      {Array.from({ length: Math.min(pdf.numPages, mountedPages) }, (_, index) => (
        <PdfPage
          key={index}
          pdf={pdf}
          number={index + 1}
          onNear={() => index + 1 === mountedPages && setMountedPages(mountedPages + PAGE_BATCH)}
          onError={onError}
        />
      ))}
    </div>
  )
}

interface PdfPageProps {
  pdf: PDFDocumentProxy
  number: number
  onNear: () => void
  onError: () => void
}

/** Holds pixels only while it is near the view: each page takes some megabytes. */
function PdfPage({ pdf, number, onNear, onError }: PdfPageProps) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  const [isNear, setNear] = useState(false)
  const [aspect, setAspect] = useState(DEFAULT_ASPECT)
  const reportNear = useEffectEvent(onNear)
  const reportError = useEffectEvent(onError)

  useEffect(() => {
    const canvas = canvasRef.current!
    const observer = new IntersectionObserver(entries => setNear(entries.at(-1)!.isIntersecting), {
      root: canvas.parentElement,
      rootMargin: '100% 0px',
    })
    observer.observe(canvas)
    return () => observer.disconnect()
  }, [])

  useEffect(() => {
    if (!isNear) return undefined
    reportNear()
    const canvas = canvasRef.current!
    const controller = new AbortController()
    const { signal } = controller
    async function paint() {
      const page = await pdf.getPage(number)
      if (signal.aborted) return
      const { width, height } = page.getViewport({ scale: 1 })
      const scale = Math.min((canvas.clientWidth * devicePixelRatio) / width, MAX_CANVAS_HEIGHT / height)
      setAspect(width / height)
      canvas.width = width * scale
      canvas.height = height * scale
      const task = page.render({ canvas, viewport: page.getViewport({ scale }) })
      signal.addEventListener('abort', () => task.cancel())
      await task.promise
    }
    paint().catch(() => signal.aborted || reportError())
    return () => {
      controller.abort()
      canvas.width = 0
    }
  }, [pdf, number, isNear])

  return (
    <canvas
      ref={canvasRef}
      aria-label={`Page ${number} of ${pdf.numPages}`}
      className="mx-auto block w-full max-w-[760px] rounded-xs bg-white shadow-raised"
      style={{ aspectRatio: aspect }}
    />
  )
}
