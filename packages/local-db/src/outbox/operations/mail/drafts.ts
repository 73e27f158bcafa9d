import { DraftDeleteSchema, DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import { toStorableText } from '@zenqo/contracts/storable-text.ts'
import { mailboxMessages } from '../../../schema/tables/mail/mailbox-messages.ts'
import { defineOperation, rowsOf } from '../operation.ts'
import { deleteRow, insertRow, updateRows } from '../write-rows.ts'

const SNIPPET_LENGTH = 200

/** Writes a draft, or changes the one that there is. A late save leaves the mail alone that was sent from it. */
export const mailDraftSave = defineOperation({
  name: 'mail.draftSave',
  schema: DraftSaveSchema,
  targets: ({ id }) => rowsOf('mailbox_messages', [id]),
  async apply(context, payload) {
    const { scheduledFor: _, ...draft } = payload
    const { id, attachments, bodyText } = draft
    const contents = {
      to_recipients: draft.to,
      cc_recipients: draft.cc,
      bcc_recipients: draft.bcc,
      subject: draft.subject,
      body_text: bodyText,
      body_html: draft.bodyHtml,
      snippet: toStorableText(bodyText.replace(/\s+/g, ' '), SNIPPET_LENGTH),
      attachments,
      has_attachments: attachments.length > 0,
    }
    const isKnown = (await updateRows(context, mailboxMessages, [id], contents, 'is_draft')) > 0
    if (!isKnown) {
      await insertRow(context, mailboxMessages, {
        ...contents,
        id,
        connection_id: draft.connectionId,
        message_id: `draft-${id}`,
        thread_id: draft.threadId ?? null,
        in_reply_to: draft.inReplyTo ?? null,
        references: draft.references ?? null,
        folder: 'drafts',
        status: 'draft',
        is_draft: true,
        is_read: true,
      })
    }
    return { outboxPayload: draft, value: { id } }
  },
})

export const mailDraftDelete = defineOperation({
  name: 'mail.draftDelete',
  schema: DraftDeleteSchema,
  targets: ({ id }) => rowsOf('mailbox_messages', [id]),
  async apply(context, payload) {
    await deleteRow(context, mailboxMessages, payload.id, 'is_draft')
    return { outboxPayload: payload, value: { deleted: 1 } }
  },
})
