import { getDocument, type PDFDocumentProxy, PDFWorker } from 'pdfjs-dist'
// oxlint-disable-next-line import/default -- the bundler makes the worker's constructor
import PdfWorker from 'pdfjs-dist/build/pdf.worker.min.mjs?worker'

/** Parses a PDF in a worker of its own, which ends with the signal. */
export async function openPdf(blob: Blob, signal: AbortSignal): Promise<PDFDocumentProxy> {
  const data = await blob.arrayBuffer()
  signal.throwIfAborted()
  const port = new PdfWorker()
  const task = getDocument({ data, worker: PDFWorker.create({ port }), isEvalSupported: false })
  signal.addEventListener('abort', () => void task.destroy().finally(() => port.terminate()))
  return task.promise
}
