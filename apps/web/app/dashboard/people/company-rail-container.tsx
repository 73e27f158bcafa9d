import { useContextPanelState } from '../rail/context-panel.tsx'
import { ContextPanelLoading, ContextPanelUnavailable, PanelRefreshNotice } from '../rail/panel-states.tsx'
import type { CompanyView, PanelProps } from '../rail/views.ts'
import { CompanyRail } from './company-rail/company-rail.tsx'
import { useCompanyRailData } from './company-rail/use-company-rail-data.ts'
import { OpeningHeader } from './rail-pieces/opening-header.tsx'

export function CompanyRailContainer({ view: { companyId, companyName } }: PanelProps<CompanyView>) {
  // A hover must cost no request for the detail.
  const loadRichDetail = useContextPanelState().interaction !== 'preview'
  const { company, people, companyLoading, companyError, retryCompany } = useCompanyRailData(companyId, {
    loadRichDetail,
  })
  if (!company && companyLoading) {
    if (!companyName) return <ContextPanelLoading label="Loading company" />
    return <OpeningHeader name={companyName} status="Loading company details…" />
  }
  if (!company) {
    return (
      <ContextPanelUnavailable
        title={companyName || 'Company'}
        detail={companyError ?? 'Company details are not available yet.'}
        onRetry={companyError ? retryCompany : undefined}
      />
    )
  }
  return (
    <div className="flex h-full flex-col">
      {companyError && (
        <PanelRefreshNotice onRetry={retryCompany}>Some company details could not be refreshed.</PanelRefreshNotice>
      )}
      <CompanyRail company={company} people={people} />
    </div>
  )
}
