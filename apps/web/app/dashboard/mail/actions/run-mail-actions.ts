import { toast } from 'sonner'
import { showMailNotice, showMailUndoToast } from '../../compose/notices/compose-toasts.ts'

export const SAVE_FAILED = 'Could not save this change. Try again.'
const UNDO_FAILED = 'Could not undo this change. Try again.'
const UNDO_MS = 5000
const TRASH_UNDO_MS = 8000

/** Nothing counts as success. */
export type MailActionResult = void | { ok: boolean; code?: string }
type MailOperation = () => MailActionResult | Promise<MailActionResult>

export interface MailAction {
  /** The kind of change, such as "archive". */
  key: string
  /** In the past tense, such as "Archived". */
  label?: string
  onClick: MailOperation
  undo?: MailOperation | undefined
  /** For the selection bar: sets a state instead of toggling it. */
  set?: (value: boolean) => ReturnType<MailOperation>
}

async function attempt(operation: MailOperation, failure: string): Promise<boolean> {
  try {
    if ((await operation())?.ok !== false) return true
  } catch (error) {
    console.error('Mail action failed', error)
  }
  toast.error(failure)
  return false
}

/** Runs one change that has no Undo, and reports its failure. True when it succeeded. */
export const attemptMailChange = (operation: MailOperation) => attempt(operation, SAVE_FAILED)

/** Runs the actions in order, past any that fail, and offers one Undo for the rest. True when all succeeded. */
export async function runMailActions(actions: readonly MailAction[]): Promise<boolean> {
  const completed: MailAction[] = []
  for (const action of actions) if (await attemptMailChange(action.onClick)) completed.push(action)

  const notice = `${completed[0]?.label || 'Updated'}${completed.length > 1 ? ` (${completed.length})` : ''}`
  const undos = completed.flatMap(({ undo }) => undo ?? [])
  async function undoAll() {
    for (const undo of undos) await attempt(undo, UNDO_FAILED)
  }
  if (undos.length > 0) {
    const durationMs = completed.some(({ key }) => key === 'trash') ? TRASH_UNDO_MS : UNDO_MS
    showMailUndoToast(`${notice}. Undo available.`, () => void undoAll(), durationMs)
  } else if (completed.length > 0) {
    showMailNotice(`${notice}.`)
  }
  return completed.length === actions.length
}
