const text = (size: number, y: number, words: string) =>
  `BT /F1 ${size} Tf 64 ${y} Td (${words.replace(/[\\()]/g, '\\$&')}) Tj ET`

/** An A4 document with the title on every page, and one page for each list of lines. */
export function writePdf(title: string, pages: readonly (readonly string[])[]): Buffer {
  const pageId = (index: number) => 4 + 2 * index
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, index) => `${pageId(index)} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
    ...pages.flatMap((lines, index) => {
      const content = [
        '0.17 0.4 0.47 rg 0 826 595 16 re f 0.1 g',
        text(22, 750, title),
        ...lines.map((line, row) => text(12, 700 - 22 * row, line)),
        text(9, 48, `Page ${index + 1} of ${pages.length}`),
      ].join('\n')
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R >> >> /Contents ${pageId(index) + 1} 0 R >>`,
        `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
      ]
    }),
  ]

  let file = '%PDF-1.4\n'
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`
  for (const [index, object] of objects.entries()) {
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
  }
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.from(file + table + trailer, 'latin1')
}
