import {
  CreateCompanyNoteSchema,
  CreateNoteSchema,
  DeleteNoteSchema,
  PinNoteSchema,
  UnpinNoteSchema,
  UpdateNoteSchema,
} from '@zenqo/contracts/operations/notes.ts'
import { v7 as newId } from 'uuid'
import { companyNotes, contactNotes } from '../../../schema/tables/notes-and-tasks/notes.ts'
import { defineOperation, type LocalMutationContext, rowsOf } from '../operation.ts'
import { deleteRow, insertRow, updateRows } from '../write-rows.ts'

export const noteCreate = defineOperation({
  name: 'note.create',
  schema: CreateNoteSchema,
  targets: ({ id }) => rowsOf('contact_notes', [id]),
  async apply(context, { id = newId(), ...note }) {
    await insertRow(context, contactNotes, { id, contact_id: note.contactId, ...bodyOf(note) })
    await tagMentioned(context, contactNotes.name, id)
    return { outboxPayload: { ...note, id }, value: { id } }
  },
})

export const companyNoteCreate = defineOperation({
  name: 'companyNote.create',
  schema: CreateCompanyNoteSchema,
  targets: ({ id }) => rowsOf('company_notes', [id]),
  async apply(context, { id = newId(), ...note }) {
    await insertRow(context, companyNotes, { id, company_id: note.companyId, ...bodyOf(note) })
    await tagMentioned(context, companyNotes.name, id)
    return { outboxPayload: { ...note, id }, value: { id } }
  },
})

type NewNote = Omit<(typeof CreateNoteSchema)['_output'], 'id' | 'contactId'>

const bodyOf = ({ content, contentPlain = null, mentions = [], companyMentions = [], pinned = false }: NewNote) => ({
  content,
  content_plain: contentPlain,
  mentions,
  company_mentions: companyMentions,
  pinned,
})

type NotesTable = typeof contactNotes | typeof companyNotes

const updateNote = (name: string, table: NotesTable) =>
  defineOperation({
    name,
    schema: UpdateNoteSchema,
    targets: ({ id }) => rowsOf(table.name, [id]),
    async apply(context, payload) {
      const { id, content, contentPlain, mentions, companyMentions } = payload
      const { rows } = await context.localDb.query<{ content: string }>(
        `SELECT content FROM ${table.name} WHERE id = $1`,
        [id],
      )
      await updateRows(context, table, [id], {
        content,
        is_ai_generated: content === undefined ? undefined : false,
        content_plain: contentPlain,
        mentions,
        company_mentions: companyMentions,
      })
      if (mentions || companyMentions) await tagMentioned(context, table.name, id)
      const replacedText = content === undefined ? undefined : rows[0]?.content
      return { outboxPayload: payload, value: { id }, replacedText }
    },
  })

const deleteNote = (name: string, table: NotesTable) =>
  defineOperation({
    name,
    schema: DeleteNoteSchema,
    targets: ({ id }) => rowsOf(table.name, [id]),
    async apply(context, payload) {
      await deleteRow(context, table, payload.id)
      return { outboxPayload: payload, value: { id: payload.id } }
    },
  })

const pinNote = (name: string, table: NotesTable, schema: typeof PinNoteSchema, pinned: boolean) =>
  defineOperation({
    name,
    schema,
    targets: ({ id }) => rowsOf(table.name, [id]),
    async apply(context, payload) {
      await updateRows(context, table, [payload.id], { pinned })
      return { outboxPayload: payload, value: { id: payload.id } }
    },
  })

export const noteUpdate = updateNote('note.update', contactNotes)
export const noteDelete = deleteNote('note.delete', contactNotes)
export const notePin = pinNote('note.pin', contactNotes, PinNoteSchema, true)
export const noteUnpin = pinNote('note.unpin', contactNotes, UnpinNoteSchema, false)
export const companyNoteUpdate = updateNote('companyNote.update', companyNotes)
export const companyNoteDelete = deleteNote('companyNote.delete', companyNotes)
export const companyNotePin = pinNote('companyNote.pin', companyNotes, PinNoteSchema, true)
export const companyNoteUnpin = pinNote('companyNote.unpin', companyNotes, UnpinNoteSchema, false)

/** Stores the ids of the people and companies that the note mentions, by which it is found. */
async function tagMentioned({ localDb, userId, workspaceId }: LocalMutationContext, table: string, id: string) {
  await localDb.query(
    `UPDATE ${table} SET tagged_ids = ARRAY (
       SELECT DISTINCT tagged::uuid FROM jsonb_array_elements(mentions || company_mentions) AS mention,
         coalesce(mention ->> 'contactId', mention ->> 'companyId') AS tagged
       WHERE tagged IS NOT NULL ORDER BY 1
     )
     WHERE id = $1 AND user_id = $2 AND workspace_id = $3`,
    [id, userId, workspaceId],
  )
}
