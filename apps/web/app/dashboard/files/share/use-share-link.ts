/*
 * Creates, withdraws and tracks a document's share link. Both writes go through setShared, which
 * takes the outcome as the new url, rereads the document if the write fails, and falls back to the
 * url it had if that fails too.
 */
import { ownedDocumentSchema, shareLinkSchema } from '@zenqo/contracts/documents/documents.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { useState } from 'react'
import { documentApi } from '../document-api.ts'

const MAKE_FAILED = 'The link could not be made. Try again.'
const STOP_FAILED = 'Sharing could not be stopped. Try again.'

export type ShareLink = ReturnType<typeof useShareLink>

/** A document's public link. It is forgotten only once the server has withdrawn it. */
export function useShareLink(documentId: string, initialUrl: string | null) {
  const [state, setState] = useState({ url: initialUrl, busy: false, problem: null as string | null })
  const path = documentApi(documentId)
  const make = () => callServer(`${path}/share`, { method: 'POST', schema: shareLinkSchema }).then(({ url }) => url)
  const withdraw = () => callServer(`${path}/share`, { method: 'DELETE' }).then(() => null)
  const read = () => callServer(path, { schema: ownedDocumentSchema }).then(({ shareUrl }) => shareUrl ?? null)

  /** Returns whether it succeeded. */
  async function setShared(isWanted: boolean): Promise<boolean> {
    // Keeps the old url on show while the request runs.
    setState({ url: state.url, busy: true, problem: null })
    // Without an answer the document may still have become public, or private.
    const url = await (isWanted ? make() : withdraw()).catch(read).catch(() => state.url)
    // Success is judged by the url, not by the request. If a DELETE fails but the reread finds no
    // shareUrl, url is null and isWanted false, so it counts as done and no problem shows.
    const isDone = (url !== null) === isWanted
    const problem = isWanted ? MAKE_FAILED : STOP_FAILED
    setState({ url, busy: false, problem: isDone ? null : problem })
    return isDone
  }

  return { ...state, make: () => setShared(true), stop: () => setShared(false) }
}
