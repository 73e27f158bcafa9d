import type { Approval } from '@zenqo/contracts/chat/approval.ts'
import type { EntityRef, MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { memo } from 'react'
import type { ChatToolPart } from '../../chat-session/turns.ts'
import type { ChatMessageCallbacks } from '../message/callbacks.ts'
import { ActionErrorCard } from './action-error-card.tsx'
import { ApprovalActionCard } from './approvals/approval-action-card.tsx'
import { isSendApproval } from './approvals/approval-rules.ts'
import { DraftConflictCard, DraftResultCard } from './approvals/draft-results.tsx'
import { SendApprovalCard } from './approvals/send-approval-card.tsx'
import { BookingApprovalCard } from './calendar/booking-approval-card.tsx'
import { SlotsCard } from './calendar/slots-card.tsx'
import { cannotApplyError, cannotNavigateError } from './client-errors.ts'
import { ErrandCard } from './errand-card.tsx'
import { PendingJobCard } from './pending-job-card.tsx'
import { ReceiptCard } from './receipts/receipt-card.tsx'
import { NavigationEffect, UIActionEffect } from './tool-effects.tsx'
import { effectiveToolName, readToolResult } from './tool-result.ts'

const ENTITY_PAGES: Partial<Record<EntityRef['type'], string>> = {
  group: 'groups',
  contact: 'people',
  draft: 'inbox',
  email: 'email',
}

interface ToolResultCardProps {
  part: ChatToolPart
  /** Whether asking the whole turn again would repeat no change. */
  allowRetry?: boolean
  callbacks: ChatMessageCallbacks
}

export const ToolResultCard = memo(function ToolResultCard({ part, allowRetry, callbacks }: ToolResultCardProps) {
  const { onRetryTool, onNavigate, onUiAction, onOpenComposer, onDispatchUserTurn, renderPendingJob } = callbacks
  const result = readToolResult(part)
  const effect = { effectId: part.toolCallId, live: part.live === true }
  switch (result?.kind) {
    case undefined:
      return null
    case 'failure': {
      const retry = allowRetry && onRetryTool ? () => onRetryTool(effectiveToolName(part), part.input) : undefined
      return <ActionErrorCard error={result.error} onRetry={retry} />
    }
    case 'action_error':
      return <ActionErrorCard error={result} />
    case 'mutation_receipt':
      return <ReceiptResult receipt={result} callbacks={callbacks} />
    case 'approval':
      return <ApprovalResult approval={result} callbacks={callbacks} />
    case 'outbound_draft':
      return <DraftResultCard draft={result} onOpenComposer={onOpenComposer} />
    case 'draft_edit_conflict':
      return <DraftConflictCard draft={result.currentDraft} onOpenComposer={onOpenComposer} />
    case 'navigation': {
      const { page, label, entityId } = result
      if (!onNavigate) return <ActionErrorCard error={cannotNavigateError(label)} />
      return (
        <NavigationEffect
          {...effect}
          page={page}
          entityId={entityId || undefined}
          label={label}
          navigate={onNavigate}
        />
      )
    }
    case 'ui_action':
      if (!onUiAction) return <ActionErrorCard error={cannotApplyError(result.label)} />
      return <UIActionEffect {...effect} action={result.action} label={result.label} apply={onUiAction} />
    case 'pending_job':
      return renderPendingJob?.(result.job) ?? <PendingJobCard {...result.job} />
    case 'errand':
      return <ErrandCard title={result.errand.title} settingUp={result.errand.settingUp} />
    case 'slots':
      return onDispatchUserTurn && <SlotsCard result={result.result} onBook={onDispatchUserTurn} />
  }
})

const groupOpener = ({ onNavigate }: ChatMessageCallbacks) => onNavigate && ((id: string) => onNavigate('groups', id))

function ReceiptResult({ receipt, callbacks }: { receipt: MutationReceipt; callbacks: ChatMessageCallbacks }) {
  const { onNavigate, onUndoReceipt } = callbacks
  const page = ENTITY_PAGES[receipt.subject.type]
  return (
    <ReceiptCard
      receipt={receipt}
      onOpen={page && onNavigate ? subject => onNavigate(page, subject.id) : undefined}
      onOpenGroup={groupOpener(callbacks)}
      onUndoReceipt={onUndoReceipt}
    />
  )
}

function ApprovalResult({ approval, callbacks }: { approval: Approval; callbacks: ChatMessageCallbacks }) {
  const { onOpenComposer, onUndoReceipt } = callbacks
  if (isSendApproval(approval)) return <SendApprovalCard approval={approval} onOpenComposer={onOpenComposer} />
  if (approval.operationKind === 'calendar')
    return <BookingApprovalCard approval={approval} onOutdated={callbacks.onOutdated} />
  return (
    <ApprovalActionCard
      approval={approval}
      onOutdated={callbacks.onOutdated}
      onUndoReceipt={onUndoReceipt}
      onOpenGroup={groupOpener(callbacks)}
    />
  )
}
