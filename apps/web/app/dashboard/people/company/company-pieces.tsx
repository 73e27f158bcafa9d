/*
 * Pieces that the company tabs share: a list of labelled values and a status line for details that
 * haven't arrived. DetailRows tests each value for truthiness, so a numeric 0 drops its row while
 * the string "0" keeps it.
 */
import type { ReactNode } from 'react'
import { StatusLine } from '../entity/entity-pieces.tsx'
import type { useCompanyDetail } from '../use-company-detail.ts'

export type DetailRead = ReturnType<typeof useCompanyDetail>

/** Labels and their values, in order. A row without a value is left out. */
export const DetailRows = ({ rows }: { rows: Record<string, ReactNode> }) => (
  <dl className="type-secondary -my-2 divide-y divide-hairline">
    {Object.entries(rows).map(
      ([label, value]) =>
        Boolean(value) && (
          <div key={label} className="flex justify-between gap-6 py-2">
            <dt className="shrink-0 text-ink-3">{label}</dt>
            <dd className="text-right text-ink-1 tabular-nums select-text">{value}</dd>
          </div>
        ),
    )}
  </dl>
)

/**
 * Failure is tested first, so a caller may pass `loading` as true together with `hasFailed` and
 * still get the retry line.
 */
export function CompanyLoadState(read: { loading: boolean; hasFailed: boolean; onRetry: () => unknown }) {
  if (read.hasFailed) return <StatusLine onRetry={read.onRetry}>Company details could not be refreshed.</StatusLine>
  return <StatusLine>{read.loading ? 'Loading company details…' : 'No additional company details yet.'}</StatusLine>
}
