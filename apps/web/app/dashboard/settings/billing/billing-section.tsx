import { SUPPORT_EMAIL } from '@zenqo/contracts/deployment.ts'
import type { BillingSnapshot, Plan } from '@zenqo/contracts/settings/billing.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { openWebsite } from '../../../window/website.ts'
import { SettingsGroup, SettingsRow } from '../../pieces/settings-rows.tsx'
import { useWhenSeen } from '../frame/settings-panel.tsx'
import { ErrorLine } from '../parts/notices.tsx'
import { RowValue } from '../parts/rows.tsx'
import { useViewStore } from '../store/use-view-store.ts'
import { createBilling, currentPlanNote, formatPlanPrice, PORTAL } from './billing.ts'

const COPY = {
  plan: 'Plan',
  currentPlan: 'Current plan',
  custom: 'Custom pricing',
  current: 'Current',
  contact: 'Contact us',
  upgrade: 'Upgrade',
  opening: 'Opening…',
  billing: 'Billing',
  portal: 'Card, invoices and cancellation',
  manage: 'Manage billing',
}

export function BillingSection() {
  const [{ snapshot, error, pending }, billing] = useViewStore(context => createBilling(context, openWebsite))
  // A plan is paid for in the browser, and must not be offered again.
  useWhenSeen(billing.load)
  if (!snapshot) {
    return (
      error && (
        <SettingsGroup title={COPY.plan}>
          <SettingsRow label={error} />
        </SettingsGroup>
      )
    )
  }
  const { tier, plans, hasCustomer } = snapshot
  return (
    <>
      <SettingsGroup title={COPY.plan}>
        <SettingsRow label={COPY.currentPlan} description={currentPlanNote(snapshot)}>
          <RowValue>{plans.find(plan => plan.tier === tier)?.name ?? tier}</RowValue>
        </SettingsRow>
        {plans.map(plan => (
          <SettingsRow key={plan.tier} label={plan.name} description={formatPlanPrice(plan) ?? COPY.custom}>
            <PlanAction {...{ plan, snapshot, pending }} onUpgrade={() => void billing.openCheckout(plan)} />
          </SettingsRow>
        ))}
        {hasCustomer && (
          <SettingsRow label={COPY.billing} description={COPY.portal}>
            <Button
              variant="secondary"
              size="sm"
              disabled={pending !== null}
              onClick={onSingleClick(billing.openPortal)}
            >
              {pending === PORTAL ? COPY.opening : COPY.manage}
            </Button>
          </SettingsRow>
        )}
      </SettingsGroup>
      {error && <ErrorLine className="mt-3">{error}</ErrorLine>}
    </>
  )
}

interface PlanActionProps {
  plan: Plan
  snapshot: BillingSnapshot
  pending: string | null
  onUpgrade(): void
}

function PlanAction({ plan, snapshot, pending, onUpgrade }: PlanActionProps) {
  if (plan.tier === snapshot.tier) return <RowValue>{COPY.current}</RowValue>
  if (plan.lookupKey === null) {
    return (
      <Button asChild variant="link" size="sm">
        <a href={`mailto:${SUPPORT_EMAIL}`} target="_blank" rel="noreferrer">
          {COPY.contact}
        </a>
      </Button>
    )
  }
  if (snapshot.live || plan.unitAmount === 0) return null
  return (
    <Button size="sm" disabled={pending !== null} onClick={onSingleClick(onUpgrade)}>
      {pending === plan.tier ? COPY.opening : COPY.upgrade}
    </Button>
  )
}
