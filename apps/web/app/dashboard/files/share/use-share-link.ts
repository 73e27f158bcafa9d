import { shareLinkSchema } from '@zenqo/contracts/documents/documents.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { useState } from 'react'
import { documentApi } from '../document-api.ts'

const MAKE_FAILED = 'The link could not be made. Try again.'
const STOP_FAILED = 'Sharing could not be stopped. Try again.'

export type ShareLink = ReturnType<typeof useShareLink>

/** A document's public link. It is forgotten only once the server has withdrawn it. */
export function useShareLink(documentId: string, initialUrl: string | null) {
  const [state, setState] = useState({ url: initialUrl, busy: false, problem: null as string | null })
  const path = `${documentApi(documentId)}/share`

  /** Returns whether the request succeeded. */
  async function change(request: Promise<string | null>, problem: string): Promise<boolean> {
    setState({ url: state.url, busy: true, problem: null })
    try {
      setState({ url: await request, busy: false, problem: null })
      return true
    } catch {
      setState({ url: state.url, busy: false, problem })
      return false
    }
  }

  return {
    ...state,
    make: () =>
      change(
        callServer(path, { method: 'POST', schema: shareLinkSchema }).then(({ url }) => url),
        MAKE_FAILED,
      ),
    stop: () =>
      change(
        callServer(path, { method: 'DELETE' }).then(() => null),
        STOP_FAILED,
      ),
  }
}
