/*
 * Describes what an action does to records as plain data, and carries it out. The builders only
 * return a `Change`; nothing is written until `applyAction` passes its `apply` step to `runStep`.
 * The `undo` step is stored with the receipt, and `undoReceipt` later sends it through the same
 * `runStep`. New ids are made in the builders, so that the undo can name a record before it
 * exists.
 */
import type { Transaction } from '@electric-sql/pglite'
import type { EntityRef } from '@zenqo/contracts/chat/mutation-receipt.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { findOperation } from '@zenqo/local-db/outbox/operations/catalogue.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, queryRows } from '../../../database/query.ts'
import { decide } from '../../../operations/decide.ts'
import { withDraftEffects } from '../../groups/drafts.ts'
import { withMailEffects } from '../../mail/operations.ts'

/** An operation of the outbox's catalogue with its payload, or "contact.delete", which only the server has. */
export type Step = [operation: string, payload: Record<string, unknown>]

/** What an action does to one record. Without `apply`, the record is as wanted already. */
export interface Change {
  entity: EntityRef
  apply?: Step
  /**
   * Stored as JSON with the receipt item. Without it, the receipt offers no undo for this item.
   */
  undo?: Step
}

/** Returns why the step was refused, or null when it was made. */
export async function runStep(transaction: Transaction, account: AccountScope, [name, payload]: Step) {
  // This must come before the lookup, which would end in a throw for a name outside the catalogue.
  // Finding no such contact of this account counts as made.
  if (name === 'contact.delete') {
    await queryRows(transaction, sql`DELETE FROM contacts c WHERE id = ${payload.id} AND ${ownedBy(account, 'c')}`)
    return null
  }
  const operation = findOperation(name)
  if (!operation) throw new Error(`No operation ${name}`)
  const { status, body } = await decide(transaction, withDraftEffects(withMailEffects(operation)), payload, account)
  // The fallback text keeps a refusal without a message from looking like success, which is null.
  return status === 200 ? null : (body.message ?? 'The change was refused')
}

export function createTask(title: string, details: { dueAt?: string; unifiedContactId?: string } = {}): Change {
  const id = crypto.randomUUID()
  return {
    entity: { type: 'task', id, label: title },
    apply: ['task.create', { id, title, ...details }],
    undo: ['task.delete', { id }],
  }
}

/**
 * The receipt shows the contact, while the undo targets the note by its own id.
 */
export function addNote(contact: EntityRef, content: string): Change {
  const id = crypto.randomUUID()
  return {
    entity: contact,
    apply: ['note.create', { id, contactId: contact.id, content, contentPlain: content }],
    undo: ['note.delete', { id }],
  }
}

export function createContact(fullName: string): Change {
  const id = crypto.randomUUID()
  return {
    entity: { type: 'contact', id, label: fullName },
    apply: ['contact.create', { version: 1, id, fullName }],
    undo: ['contact.delete', { id }],
  }
}

/**
 * `id` is that of the membership, not of the contact. `undoReceipt` takes the group from the
 * receipt's subject, so an action with this change needs the group as its subject.
 */
export function addMember(groupId: string, contact: EntityRef): Change {
  const id = crypto.randomUUID()
  return {
    entity: contact,
    apply: ['group.addMember', { id, listId: groupId, memberType: 'contact', contactId: contact.id }],
    undo: ['group.removeMember', { memberId: id }],
  }
}

const OPPOSITES = { archive: 'unarchive', spam: 'notSpam', star: 'unstar' }

/**
 * The receipt names one message, but both steps act on its conversation. Starring, for example, is
 * undone by `unstar`.
 */
export const actOnMail = (
  { id, subject, conversationId }: { id: string; subject: string; conversationId: string | null },
  action: keyof typeof OPPOSITES,
): Change => ({
  entity: { type: 'email', id, label: subject },
  apply: ['inbox.conversation.act', { conversationId, action }],
  undo: ['inbox.conversation.act', { conversationId, action: OPPOSITES[action] }],
})
