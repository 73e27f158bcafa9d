import { MEMBER_FILES_PER_MESSAGE } from '@zenqo/contracts/chat/inputs.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import { useSyncExternalStore } from 'react'
import { type Upload, uploadMemberFile } from './upload-member-file.ts'

const PREVIEW_TYPES = new Set(['image/png', 'image/jpeg', 'image/webp', 'image/gif'])
const UNREADABLE_COPY = 'Qiro could not read this file.'

/** A file that is attached to the next message of its conversation. */
export interface MemberFile {
  key: string
  /** Null for a new chat. */
  conversationId: string | null
  name: string
  state: 'uploading' | 'ready' | 'unreadable' | 'failed'
  inputId?: string
  /** Why the file can't be sent. */
  message?: string
  /** The object URL of a thumbnail. */
  preview?: string
}

export type MemberFiles = ReturnType<typeof useMemberFiles>

function outcomeOf(upload: Upload): Partial<MemberFile> {
  if ('error' in upload) return { state: 'failed', message: upload.error }
  return upload.readable ? { state: 'ready', inputId: upload.id } : { state: 'unreadable', message: UNREADABLE_COPY }
}

const releasePreview = (file?: MemberFile) => void (file?.preview && URL.revokeObjectURL(file.preview))

/** The attached files of all conversations. Each is uploaded as soon as it is added. */
export function createMemberFiles(upload: (file: File) => Promise<Upload>) {
  /** The names of sent files by input id. */
  const sentNames = new Map<string, string>()
  const { getState, setState, subscribe } = createObservable<readonly MemberFile[]>([])

  const filesOf = (conversationId: string | null) => getState().filter(file => file.conversationId === conversationId)

  async function attach(conversationId: string | null, file: File) {
    const key = crypto.randomUUID()
    const preview = PREVIEW_TYPES.has(file.type) && { preview: URL.createObjectURL(file) }
    setState([...getState(), { key, conversationId, name: file.name, state: 'uploading', ...preview }])
    const outcome = outcomeOf(await upload(file))
    setState(getState().map(each => (each.key === key ? { ...each, ...outcome } : each)))
  }

  return {
    getState,
    subscribe,
    add(conversationId: string | null, files: Iterable<File>) {
      const room = MEMBER_FILES_PER_MESSAGE - filesOf(conversationId).length
      for (const file of [...files].slice(0, room)) void attach(conversationId, file)
    },
    remove(key: string) {
      releasePreview(getState().find(file => file.key === key))
      setState(getState().filter(file => file.key !== key))
    },
    /** Removes a conversation's files, and returns the input ids of those that were ready. */
    take(conversationId: string | null): string[] {
      const files = filesOf(conversationId)
      for (const file of files) {
        releasePreview(file)
        if (file.inputId) sentNames.set(file.inputId, file.name)
      }
      setState(getState().filter(file => !files.includes(file)))
      return files.flatMap(file => file.inputId ?? [])
    },
    /** Attaches files again whose question has returned to the draft of `conversationId`. */
    giveBack(conversationId: string | null, inputIds: readonly string[]) {
      const returned = inputIds.flatMap((inputId): MemberFile[] => {
        const name = sentNames.get(inputId)
        sentNames.delete(inputId)
        return name === undefined ? [] : [{ key: inputId, conversationId, name, state: 'ready', inputId }]
      })
      setState([...getState(), ...returned])
    },
    /** Moves the files of the new chat to the id that the server has given it. */
    assignNewChat(conversationId: string) {
      setState(getState().map(file => (file.conversationId === null ? { ...file, conversationId } : file)))
    },
  }
}

/** The window's one set, in memory. Like the draft, a file is in whichever composer shows its conversation. */
export const memberFiles = createMemberFiles(uploadMemberFile)

export function useMemberFiles(conversationId: string | null) {
  const all = useSyncExternalStore(memberFiles.subscribe, memberFiles.getState)
  const files = all.filter(file => file.conversationId === conversationId)
  return {
    files,
    uploading: files.some(file => file.state === 'uploading'),
    add: (added: Iterable<File>) => memberFiles.add(conversationId, added),
    remove: memberFiles.remove,
    take: () => memberFiles.take(conversationId),
  }
}
