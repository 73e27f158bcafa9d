import { exportFormatSchema, type FileListRow, type OwnedDocument } from '@zenqo/contracts/documents/documents.ts'
import { HttpError, noContent } from '../../http/responses.ts'
import { dateText } from '../../sample/world/local-time.ts'
import { DAY_MS } from '../../sample/world/moments.ts'
import { defineArea } from '../area.ts'
import { type Document, documentRecords } from './documents.ts'
import { exportDocument, plainLines } from './export-document.ts'
import { toBlocks } from './markdown-blocks.ts'

const STATUS_LINES = { writing: 'Writing', failed: 'Not finished', stopped: 'Stopped' }

/** The documents that the assistant has written, their exports and their public links. */
export default defineArea(({ records, signedIn, time, owner }) => {
  const documents = records(documentRecords)
  const timeZone = owner.place.timezone

  function found(document: Document | undefined): Document {
    if (!document) throw new HttpError(404, { message: 'There is no such file.' })
    return document
  }
  const read = ({ id = '' }: { id?: string | undefined }) => found(documents.get(id))
  const linkOf = (token: string, { origin }: URL) => `${origin}/shared/${token}`

  function groupOf(at: number): string {
    if (dateText(at, timeZone) === dateText(time.now(), timeZone)) return 'Today'
    if (time.now() - at < 7 * DAY_MS) return 'This week'
    return new Date(at).toLocaleDateString('en-US', { month: 'long', year: 'numeric', timeZone })
  }

  function describe({ id, title, status, updatedAt }: Document) {
    const date = new Date(updatedAt).toLocaleDateString('en-US', { month: 'short', day: 'numeric', timeZone })
    return { id, title, status: status ?? 'ready', date, meta: status ? STATUS_LINES[status] : date }
  }

  function listRow(document: Document): FileListRow {
    const { attachments = [], updatedAt } = document
    const { date: label, ...row } = describe(document)
    const name = attachments.length === 1 ? attachments[0]?.name : undefined
    return { ...row, name, label, group: groupOf(Date.parse(updatedAt)) }
  }

  return {
    'GET /api/documents': signedIn(() => {
      const newestFirst = [...documents.values()].toSorted((a, b) => b.updatedAt.localeCompare(a.updatedAt))
      return Response.json({ documents: newestFirst.map(listRow) })
    }),
    'GET /api/documents/:id': signedIn(({ parameters, url }) => {
      const document = read(parameters)
      const { markdown, attachments = [], images = {}, sourcesLine = null, guarded = false, shareToken } = document
      return Response.json({
        ...describe(document),
        attachments,
        images,
        sourcesLine,
        guarded,
        blocks: toBlocks(markdown),
        shareUrl: shareToken ? linkOf(shareToken, url) : null,
        shareEnabled: !document.status,
      } satisfies OwnedDocument)
    }),
    'GET /api/documents/:id/download': signedIn(({ parameters, url }) => {
      const format = exportFormatSchema.safeParse(url.searchParams.get('format')).data
      if (!format) throw new HttpError(400, { code: 'VALIDATION', message: 'There is no such format.' })
      return exportDocument(read(parameters), format)
    }),
    'POST /api/documents/:id/share': signedIn(({ parameters, url }) => {
      const document = read(parameters)
      if (document.status) throw new HttpError(409, { message: 'Only a finished file can be shared.' })
      const shareToken = document.shareToken ?? crypto.randomUUID()
      documents.set(document.id, { ...document, shareToken })
      return Response.json({ url: linkOf(shareToken, url) })
    }),
    'DELETE /api/documents/:id/share': signedIn(({ parameters }) => {
      const document = read(parameters)
      documents.set(document.id, { ...document, shareToken: null })
      return noContent()
    }),
    'GET /shared/:token': ({ parameters: { token = '' } }) => {
      const document = found([...documents.values()].find(each => each.shareToken === token))
      return new Response(plainLines(document).join('\n\n'), {
        headers: { 'content-type': 'text/plain; charset=utf-8' },
      })
    },
  }
})
