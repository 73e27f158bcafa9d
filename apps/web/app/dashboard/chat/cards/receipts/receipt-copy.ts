import type { MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'

export type ReceiptItem = MutationReceipt['items'][number]

export const receiptStatusCopy: Record<MutationReceipt['status'], string> = {
  applied: 'Done',
  partially_applied: 'Partly done',
  undone: 'Undone',
  failed: 'Failed',
}

const itemStatusCopy: Partial<Record<ReceiptItem['status'], string>> = {
  undone: 'Undone',
  expired: 'Undo expired',
  failed: 'Could not undo',
}

const RECEIPT_VERBS: Record<string, string> = {
  'note.add': 'Noted on',
  'contact.create': 'Created',
  'contact.reuse': 'Saved to',
  'contact.update': 'Updated',
  'contact.archive': 'Archived',
  'email.cancel_scheduled': 'Cancelled the scheduled message to',
  'group.create': 'Created',
  'draft.intro_ask': 'Prepared an introduction ask for',
  'task.create': 'Created',
  'task.update': 'Updated',
  'task.complete': 'Completed',
  'task.delete': 'Deleted',
  'mail.archive': 'Archived',
  'mail.snooze': 'Snoozed',
  'mail.star': 'Starred',
  'mail.trash': 'Moved to trash:',
  'mail.mark_read': 'Marked as read:',
  'mail.spam': 'Moved to spam:',
  'intent.set': 'Saved',
  'intent.complete': 'Completed',
}

/** Their receipts also list the other records that the change touched. */
const CAPTURE_ACTIONS = new Set(['contact.create', 'contact.reuse'])

const itemsIn = ({ items }: MutationReceipt, ...statuses: ReceiptItem['status'][]) =>
  items.filter(item => statuses.includes(item.status))
const undoableItems = (receipt: MutationReceipt) => itemsIn(receipt, 'applied').filter(item => item.undo?.available)
const itemNote = ({ entity, message, status }: ReceiptItem) =>
  `${entity.label}: ${(message || itemStatusCopy[status])?.replace(/\.$/, '')}.`

export function receiptSentenceParts(receipt: MutationReceipt) {
  const { status, action, items, subject } = receipt
  const sentence = (prefix: string) => ({ prefix, label: subject.label, suffix: '.' })
  if (status === 'undone') return sentence('Undone: ')
  if (status === 'failed') return sentence('Could not complete the change to ')
  const applied = itemsIn(receipt, 'applied').length
  const lead = status === 'partially_applied' ? `${applied} of ${items.length} changes applied. ` : ''
  return sentence(`${lead}${RECEIPT_VERBS[action] ?? 'Updated'} `)
}

export interface ReceiptLayout {
  /** What the button after the sentence undoes. */
  undo: 'all' | ReceiptItem | undefined
  /** A muted line right under the sentence. */
  summary?: string | undefined
  /** Each gets a line with an Undo button. */
  undoLines: ReceiptItem[]
  /** Muted lines at the end. */
  notes: string[]
}

export function receiptLayout(receipt: MutationReceipt): ReceiptLayout {
  const { subject, action, capabilities } = receipt
  const undoable = undoableItems(receipt)
  const single = undoable.length === 1 ? undoable[0] : undefined
  const undo = undoable.length > 1 && capabilities.includes('undo_all') ? 'all' : single
  const undoLines = undo ? [] : undoable
  const touched = CAPTURE_ACTIONS.has(action) ? itemsIn(receipt, 'applied', 'already_present') : []
  const others = touched.filter(
    item => !undoLines.includes(item) && (item.entity.id !== subject.id || item.entity.type !== subject.type),
  )
  const problems = itemsIn(receipt, 'undone', 'failed', 'expired')
  return { undo, undoLines, notes: [...others.map(item => item.entity.label), ...problems.map(itemNote)] }
}

/** The words before the group's chip. */
export function groupReceiptOpening(receipt: MutationReceipt): string {
  const count = (...statuses: ReceiptItem['status'][]) => itemsIn(receipt, ...statuses).length
  const [applied, undone] = [count('applied'), count('undone')]
  if (receipt.status === 'undone') return `Undid ${undone} ${undone === 1 ? 'addition' : 'additions'} to`
  if (applied > 0) return `Added ${applied} ${applied === 1 ? 'person' : 'people'} to`
  const isEveryonePresent = count('already_present') > 0 && count('failed', 'expired') === 0
  return isEveryonePresent ? 'Everyone is already in' : 'Could not add people to'
}

export function groupReceiptLayout(receipt: MutationReceipt, canUndo: boolean): ReceiptLayout {
  const undoable = canUndo ? undoableItems(receipt) : []
  const undo = undoable.length > 0 && receipt.capabilities.includes('undo_all') ? 'all' : undefined
  const present = itemsIn(receipt, 'already_present').length
  return {
    undo,
    summary: present > 0 && itemsIn(receipt, 'applied').length > 0 ? `${present} already in the group.` : undefined,
    undoLines: undo ? [] : undoable,
    notes: itemsIn(receipt, 'failed', 'expired').map(itemNote),
  }
}
