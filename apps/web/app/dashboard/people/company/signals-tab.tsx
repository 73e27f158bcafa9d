/*
 * Chooses what the signals tab shows. With insights it renders a summary, cards and press news;
 * without them it lists the plain signals, and failing that a loading, error or empty state. Both
 * paths share the same empty state with different wording.
 */
import type { CompanyInsights, CompanySignal } from '@zenqo/contracts/company-detail.ts'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { ProfileSection, StatusLine } from '../entity/entity-pieces.tsx'
import type { DetailRead } from './company-pieces.tsx'
import { FundingCard, HeadcountCard } from './insight-cards.tsx'
import { SignalRows } from './signal-rows.tsx'

export function SignalsTab({ detail, name }: { detail: DetailRead; name: string }) {
  // Missing data gives an empty list and no insights, so the checks below also work before the
  // first read arrives.
  const { signals = [], insights } = detail.data ?? {}
  if (insights) {
    // Only press is passed on. Headcount and funding have their own cards in this view, so other
    // signals aren't listed.
    const press = signals.filter(({ changeType }) => changeType === 'press')
    return <CompanyInsightsTab insights={insights} press={press} name={name} />
  }
  // Signals come before the loading and error checks, so a list already held stays visible during
  // a refresh or after a failed one.
  if (signals.length > 0) {
    return (
      <ProfileSection title="Last 90 days">
        <SignalRows signals={signals} />
      </ProfileSection>
    )
  }
  // Loading wins over an earlier error, so the error line gives way if a new read reports itself
  // as loading.
  if (detail.loading) return <StatusLine>Loading signals…</StatusLine>
  if (detail.error) return <StatusLine onRetry={detail.retry}>Company signals could not be refreshed.</StatusLine>
  return <NoSignals body={`Changes to ${name} and people in your network will appear here.`} />
}

function CompanyInsightsTab(props: { insights: CompanyInsights; press: readonly CompanySignal[]; name: string }) {
  const { insights, press, name } = props
  const { whyNow, headcount, funding } = insights
  // Insights may exist with nothing in them. Without this check the tab would be blank, as each
  // part below hides itself.
  if (!whyNow && !headcount && !funding && press.length === 0) {
    return <NoSignals body={`No headcount or funding figures on record for ${name}.`} />
  }
  return (
    <>
      {whyNow && <p className="type-body max-w-[70ch] text-ink-1 select-text">{whyNow}</p>}
      {(headcount || funding) && (
        <div className="grid grid-cols-[repeat(auto-fit,minmax(300px,1fr))] items-start gap-x-12 gap-y-8">
          {headcount && <HeadcountCard name={name} headcount={headcount} />}
          {funding && <FundingCard funding={funding} />}
        </div>
      )}
      {press.length > 0 && (
        <ProfileSection title="News">
          <SignalRows signals={press} />
        </ProfileSection>
      )}
    </>
  )
}

const NoSignals = ({ body }: { body: string }) => (
  <EmptyState
    variant="idle"
    scope="region"
    className="h-72"
    icon={SEMANTIC_ICONS['status.signal']}
    title="No signals yet"
    body={body}
  />
)
