const KINDS = new Map([
  ['text/csv', 'CSV'],
  ['application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', 'Spreadsheet'],
  ['application/pdf', 'PDF'],
  ['application/vnd.openxmlformats-officedocument.wordprocessingml.document', 'Document'],
  ['text/markdown', 'Markdown'],
  ['text/plain', 'Text'],
])

export function chatFileKind({ name, mediaType }: { name: string; mediaType: string }): string {
  const [type = ''] = mediaType.split(';')
  const extension = /\.([a-z\d]{1,8})$/i.exec(name.trim())?.[1]
  return KINDS.get(type.trim().toLowerCase()) ?? extension?.toUpperCase() ?? 'File'
}

/** In decimal units; empty for a value that is no size. */
export function chatFileSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes < 0) return ''
  if (bytes < 1000) return `${Math.round(bytes)} B`
  if (bytes < 1_000_000) return `${Math.round(bytes / 1000)} KB`
  const megabytes = bytes / 1_000_000
  return `${megabytes.toFixed(megabytes < 10 ? 1 : 0)} MB`
}
