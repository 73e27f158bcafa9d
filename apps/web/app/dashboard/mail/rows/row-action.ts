import type { SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'
import { toast } from 'sonner'
import { inboxActionFailureDescription } from '../actions/failure-description.ts'
import { type MailAction, type MailActionResult, runMailActions } from '../actions/run-mail-actions.ts'
import { focusReturningRow } from './row-focus.ts'

const MENU_ONLY_ACTION_KEYS = ['star', 'snooze', 'spam', 'draft']
const LAST_ACTION_KEYS = ['trash', 'delete']
const MAX_HOVER_BUTTONS = 3
const FAILURE_TOAST_MS = 10_000
const COPY = { retry: 'Retry', anyAction: 'complete that action' }

export interface InboxRowAction extends MailAction {
  label: string
  icon: SemanticIconName
  iconClassName?: string | undefined
  /** Default: "neutral". */
  tone?: 'success' | 'danger' | 'brand' | 'warning' | 'neutral'
  /** Set where the label is no verb, and so doesn't fit after "Couldn’t". */
  isLabelNoVerb?: boolean
}

/** Which actions get a hover button, and which go into "More actions". */
export function arrangeActions(actions: readonly InboxRowAction[]) {
  const rank = ({ key }: InboxRowAction) => Number(LAST_ACTION_KEYS.includes(key))
  const buttons = actions
    .filter(({ key }) => !MENU_ONLY_ACTION_KEYS.includes(key))
    .sort((a, b) => rank(a) - rank(b))
    .slice(0, MAX_HOVER_BUTTONS)
  return { buttons, overflow: actions.filter(action => !buttons.includes(action)) }
}

/** The action, whose Undo also focuses the row that comes back. `ids`: those that the row can have. */
export function focusAfterUndo<Action extends MailAction>(action: Action, ...ids: string[]): Action {
  const { undo } = action
  if (!undo) return action
  return {
    ...action,
    undo() {
      focusReturningRow(ids)
      return undo()
    },
  }
}

/**
 * Runs one action of a row. A reversible one offers Undo; any other reports only a failure, with Retry. True when it
 * succeeded.
 */
export async function runRowAction(action: InboxRowAction): Promise<boolean> {
  if (action.undo) return runMailActions([action])
  let result: MailActionResult
  try {
    result = await action.onClick()
  } catch (error) {
    console.error('Mail action failed', error)
    result = { ok: false }
  }
  if (!result || result.ok) return true
  toast.error(`Couldn’t ${action.isLabelNoVerb ? COPY.anyAction : action.label.trim().toLowerCase()}.`, {
    description: inboxActionFailureDescription(result.code),
    duration: FAILURE_TOAST_MS,
    action: { label: COPY.retry, onClick: () => void runRowAction(action) },
  })
  return false
}
