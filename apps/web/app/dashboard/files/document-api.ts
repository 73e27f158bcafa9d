import type { ExportFormat } from '@zenqo/contracts/documents/documents.ts'
import { reportUnopenedFile } from '../../window/report-unopened-file.ts'
import { saveServerFile } from '../../window/save-file.ts'

export const DOCUMENTS_API = '/api/documents'
export const documentApi = (id: string) => `${DOCUMENTS_API}/${encodeURIComponent(id)}`

const EXTENSIONS: Record<ExportFormat, string> = { md: 'md', 'pdf-letter': 'pdf', 'pdf-a4': 'pdf', docx: 'docx' }

/** Saves the document under its title. Reports its own failure. */
export async function exportDocument(document: { id: string; title: string }, format: ExportFormat): Promise<void> {
  const { id, title } = document
  const name = `${title}.${EXTENSIONS[format]}`
  try {
    await saveServerFile(`${documentApi(id)}/download?format=${format}`, name)
  } catch {
    reportUnopenedFile({ id, name }, () => void exportDocument(document, format))
  }
}
