import { skipToken, useQuery } from '@tanstack/react-query'
import { type CompanyDetail, companyDetailScope, parseCompanyDetail } from '@zenqo/contracts/company-detail.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'

const FRESH_MS = 60_000
const IDLE = { queryKey: ['company-detail'], queryFn: skipToken } as const

export class CompanyDetailNotFoundError extends Error {
  override readonly name = 'CompanyDetailNotFoundError'
  override readonly message = 'Company not found'
}

/** The id may come from the address bar. Only a UUID goes into the path: "../" would reach other routes. */
export async function fetchCompanyDetail(companyId: string, scope: AccountScope, signal?: AbortSignal) {
  if (!isUuid(companyId)) throw new CompanyDetailNotFoundError()
  const id = companyId.toLowerCase()
  const body = await callServer(`/api/companies/${id}`, { signal }).catch((cause: unknown) => {
    if (errorStatus(cause) === 404) throw new CompanyDetailNotFoundError()
    throw new Error(`Company detail request failed (${errorStatus(cause) ?? 'no connection'})`, { cause })
  })
  const answeredFor = companyDetailScope.safeParse(body).data?.scope
  if (answeredFor?.userId !== scope.userId || answeredFor.workspaceId !== scope.workspaceId) {
    throw new Error('The account changed while company context was loading.')
  }
  const detail = parseCompanyDetail(body)
  if (detail?.company.id !== id) throw new Error('Company detail response was malformed')
  return detail
}

export const companyDetailOptions = (companyId: string, scope: AccountScope) => ({
  queryKey: ['company-detail', scope.userId, scope.workspaceId, companyId.toLowerCase()],
  queryFn: ({ signal }: { signal: AbortSignal }) => fetchCompanyDetail(companyId, scope, signal),
  staleTime: FRESH_MS,
  gcTime: FRESH_MS,
})

/** The catalog's record of a company, with its signals. While disabled it still gives what is cached. */
export function useCompanyDetail(companyId: string | null, { enabled = true } = {}) {
  const scope = useDashboardScope()
  const options = scope && companyId ? companyDetailOptions(companyId, scope) : IDLE
  const { data, error, isPending, refetch } = useQuery<CompanyDetail>({ ...options, enabled })
  const notFound = error instanceof CompanyDetailNotFoundError
  return {
    data: data ?? null,
    loading: enabled && options !== IDLE && isPending,
    notFound,
    error: error && !notFound ? error.message : null,
    retry: () => void refetch(),
  }
}
