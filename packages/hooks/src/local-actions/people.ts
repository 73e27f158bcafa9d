/*
 * Creates contacts, and makes changes to notes on people or companies. The note hook picks the
 * matching actions by family and hands each call to `invokeDescriptor`, which answers NOT_READY
 * while the actions are null.
 */
import type { CreateContactSchema } from '@zenqo/contracts/operations/contacts.ts'
import type { CreateNoteSchema, UpdateNoteSchema } from '@zenqo/contracts/operations/notes.ts'
import { v7 as newId } from 'uuid'
import type { z } from 'zod'
import { useMemo } from 'react'
import { dispatcher, plainDispatcher } from './dispatcher.ts'
import { invokeDescriptor } from './invoke-descriptor.ts'
import { useLocalActions } from './use-local-actions.ts'

type NewContact = Omit<z.input<typeof CreateContactSchema>, 'version' | 'id'> & { id?: string }

/**
 * The version is set here, which is why `NewContact` omits it. The id is new unless the screen
 * brings its own.
 */
export const useDispatchCreateContact = dispatcher(
  ({ contactCreate }) => contactCreate,
  ({ id = newId(), ...contact }: NewContact) => ({ version: 1 as const, id, ...contact }),
)

export const useDispatchCreateNote = plainDispatcher(({ noteCreate }) => noteCreate)

type NewNote = Omit<z.input<typeof CreateNoteSchema>, 'contactId'> & { subjectId: string }
type NoteChanges = z.input<typeof UpdateNoteSchema>

/** What can be done to notes on people, or on companies. */
export function useDispatchNoteActions(family: 'note' | 'companyNote') {
  const actions = useLocalActions()
  // The functions stay the same until the actions or the family change, so effects may depend on
  // them.
  return useMemo(() => {
    const isCompany = family === 'companyNote'
    const update = actions && (isCompany ? actions.companyNoteUpdate : actions.noteUpdate)
    const remove = actions && (isCompany ? actions.companyNoteDelete : actions.noteDelete)
    const pin = actions && (isCompany ? actions.companyNotePin : actions.notePin)
    const unpin = actions && (isCompany ? actions.companyNoteUnpin : actions.noteUnpin)
    return {
      // `subjectId` goes out as `companyId` or `contactId`. As the two inputs differ in that key,
      // the choice is made in the call here, unlike for the other actions, whose input is the same
      // for both families.
      create: ({ subjectId, ...note }: NewNote) =>
        isCompany
          ? invokeDescriptor(actions && actions.companyNoteCreate, { ...note, companyId: subjectId })
          : invokeDescriptor(actions && actions.noteCreate, { ...note, contactId: subjectId }),
      update: (changes: NoteChanges) => invokeDescriptor(update, changes),
      remove: (id: string) => invokeDescriptor(remove, { id }),
      pin: (id: string) => invokeDescriptor(pin, { id }),
      unpin: (id: string) => invokeDescriptor(unpin, { id }),
    }
  }, [actions, family])
}
