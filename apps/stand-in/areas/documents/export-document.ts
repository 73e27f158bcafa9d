import { blocksPlainText } from '@zenqo/contracts/documents/blocks.ts'
import type { ExportFormat } from '@zenqo/contracts/documents/documents.ts'
import { writeDocx } from '../../sample/files/office.ts'
import type { Document } from './documents.ts'
import { toBlocks } from './markdown-blocks.ts'

const MARGIN = 64
const FONT_SIZE = 11
const LINE_HEIGHT = 16
const DOCX = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

export const plainLines = ({ title, markdown }: Document) => [title, ...blocksPlainText(toBlocks(markdown))]

export async function exportDocument(document: Document, format: ExportFormat): Promise<Response> {
  const file = (type: string, content: string | Uint8Array) =>
    new Response(Buffer.from(content), { headers: { 'content-type': type } })
  if (format === 'docx') return file(DOCX, writeDocx(plainLines(document)))
  if (format !== 'md') return file('application/pdf', await writePdf(plainLines(document), format))
  const body = document.markdown.replaceAll(/\[([^\]]+)\]\((?:person|company):[^)]+\)/g, '$1')
  return file('text/markdown; charset=utf-8', `# ${document.title}\n\n${body}\n`)
}

async function writePdf(paragraphs: readonly string[], format: 'pdf-letter' | 'pdf-a4'): Promise<Uint8Array> {
  const { breakTextIntoLines, PageSizes, PDFDocument, StandardFonts } = await import('pdf-lib')
  const pdf = await PDFDocument.create()
  const font = await pdf.embedFont(StandardFonts.Helvetica)
  const [width, height] = format === 'pdf-letter' ? PageSizes.Letter : PageSizes.A4

  // The standard fonts have Western European letters only, and the library throws on any other.
  const known = new Set(font.getCharacterSet())
  const printable = (text: string) => text.replaceAll(/./gu, char => (known.has(char.codePointAt(0)!) ? char : '?'))
  const wrap = (text: string) =>
    breakTextIntoLines(printable(text), [' '], width - 2 * MARGIN, line => font.widthOfTextAtSize(line, FONT_SIZE))

  const lines = paragraphs.flatMap(text => [...wrap(text), ''])
  const linesPerPage = Math.floor((height - 2 * MARGIN) / LINE_HEIGHT)
  while (lines.length > 0) {
    const style = { x: MARGIN, y: height - MARGIN, font, size: FONT_SIZE, lineHeight: LINE_HEIGHT }
    pdf.addPage([width, height]).drawText(lines.splice(0, linesPerPage).join('\n'), style)
  }
  return pdf.save()
}
