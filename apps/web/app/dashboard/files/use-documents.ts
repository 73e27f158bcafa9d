import { useQuery } from '@tanstack/react-query'
import { fileListSchema, type OwnedDocument, ownedDocumentSchema } from '@zenqo/contracts/documents/documents.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import { useEffect, useState } from 'react'
import { documentApi, DOCUMENTS_API } from './document-api.ts'

/** Read at each showing of the page. The old rows stay until the new ones arrive. */
export function useFileList() {
  const { data, isError } = useQuery({
    queryKey: ['documents'],
    queryFn: ({ signal }) => callServer(DOCUMENTS_API, { signal, schema: fileListSchema }),
    staleTime: 0,
    // A hidden view counts as unused, and must come back with its rows.
    gcTime: Number.POSITIVE_INFINITY,
  })
  return { rows: data?.documents ?? null, failed: isError }
}

type DocumentLoad = { state: 'loading' | 'missing' | 'failed' } | { state: 'ready'; document: OwnedDocument }

const LOADING: DocumentLoad = { state: 'loading' }

/** Never cached: each showing starts from "loading", since an old copy could show a link that was withdrawn. */
export function useOwnedDocument(id: string): DocumentLoad {
  const [load, setLoad] = useState(LOADING)
  useEffect(() => {
    const controller = new AbortController()
    const { signal } = controller
    callServer(documentApi(id), { signal, schema: ownedDocumentSchema }).then(
      document => signal.aborted || setLoad({ state: 'ready', document }),
      (error: unknown) => signal.aborted || setLoad({ state: errorStatus(error) === 404 ? 'missing' : 'failed' }),
    )
    return () => {
      controller.abort()
      setLoad(LOADING)
    }
  }, [id])
  return load
}
