import type { MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { expect, test } from 'vitest'
import { receiptOf } from '../testing/fixtures.ts'
import { groupReceiptLayout, groupReceiptOpening, receiptLayout, receiptSentenceParts } from './receipt-copy.ts'

const UNDO_ALL: Partial<MutationReceipt> = { capabilities: ['undo_all'] }

test.each([
  [receiptOf(['applied', 'applied', 'failed'], { status: 'partially_applied' }), '2 of 3 changes applied. Noted on '],
  [receiptOf(['applied'], { action: 'something.new' }), 'Updated '],
  [receiptOf(['undone'], { status: 'undone' }), 'Undone: '],
])('a receipt opens with its verb (%#)', (receipt, prefix) => {
  expect(receiptSentenceParts(receipt).prefix).toBe(prefix)
})

test.each([
  [receiptOf(['applied', 'expired'], UNDO_ALL), 'P0', 0, ['P1: Undo expired.']],
  [receiptOf(['applied', 'applied'], UNDO_ALL), 'all', 0, []],
  [receiptOf(['applied', 'applied', 'already_present'], { action: 'contact.create' }), undefined, 2, ['P2']],
])('a receipt offers the right Undo (%#)', (receipt, undo, lineCount, notes) => {
  const layout = receiptLayout(receipt)
  expect(typeof layout.undo === 'object' ? layout.undo.entity.label : layout.undo).toBe(undo)
  expect([layout.undoLines.length, layout.notes]).toEqual([lineCount, notes])
})

test.each([
  [receiptOf(['applied', 'already_present']), 'Added 1 person to'],
  [receiptOf(['already_present']), 'Everyone is already in'],
  [receiptOf(['already_present', 'failed']), 'Could not add people to'],
  [receiptOf(['undone', 'undone'], { status: 'undone' }), 'Undid 2 additions to'],
])('a group receipt counts its people (%#)', (receipt, opening) => {
  expect(groupReceiptOpening(receipt)).toBe(opening)
})

test('a group receipt offers "Undo all" for a single person, and nothing where undo is unavailable', () => {
  const receipt = receiptOf(['applied'], UNDO_ALL)
  expect(groupReceiptLayout(receipt, true).undo).toBe('all')
  expect(groupReceiptLayout(receipt, false)).toMatchObject({ undo: undefined, undoLines: [] })
})
