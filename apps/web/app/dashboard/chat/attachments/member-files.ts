/*
 * Keeps the files attached to a message that is being written, in an observable outside React's
 * state. Adding a file lists it as uploading and starts its upload, whose outcome is merged into
 * the entry later. Taking the files empties the list and yields the ids to send. Thumbnails are
 * object URLs that the store creates, so it must also revoke them whenever an entry leaves.
 */
import { MEMBER_FILES_PER_MESSAGE } from '@zenqo/contracts/chat/inputs.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useState, useSyncExternalStore } from 'react'
import { type Upload, uploadMemberFile } from './upload-member-file.ts'

const PREVIEW_TYPES = new Set(['image/png', 'image/jpeg', 'image/webp', 'image/gif'])
const UNREADABLE_COPY = 'Qiro could not read this file.'

/** A file that is attached to the next message. */
export interface MemberFile {
  /**
   * Made for this entry, because two attached files may have the same name.
   */
  key: string
  name: string
  state: 'uploading' | 'ready' | 'unreadable' | 'failed'
  /**
   * Set once the file is ready. `take` relies on its absence in the other states.
   */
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

/** The attachments of one composer. Each is uploaded as soon as it is added. */
export function createMemberFiles(upload: (file: File) => Promise<Upload>) {
  const { getState, setState, subscribe } = createObservable<readonly MemberFile[]>([])

  async function attach(file: File) {
    const key = crypto.randomUUID()
    const preview = PREVIEW_TYPES.has(file.type) && { preview: URL.createObjectURL(file) }
    setState([...getState(), { key, name: file.name, state: 'uploading', ...preview }])
    const outcome = outcomeOf(await upload(file))
    // Reads the list again, since files may have been added or removed during the upload. A
    // removed file's key matches nothing, so the file does not come back.
    setState(getState().map(each => (each.key === key ? { ...each, ...outcome } : each)))
  }

  return {
    getState,
    subscribe,
    add(files: Iterable<File>) {
      // With 8 of 10 places taken, the first two files are attached and the rest dropped. `attach`
      // lists its file before its first await, so the next `add` counts it even while it uploads.
      // The uploads run side by side.
      for (const file of [...files].slice(0, MEMBER_FILES_PER_MESSAGE - getState().length)) void attach(file)
    },
    remove(key: string) {
      // Must come before the entry is filtered out, as the URL is found through it.
      releasePreview(getState().find(file => file.key === key))
      setState(getState().filter(file => file.key !== key))
    },
    /** Empties the set, and returns the input ids of the files that were ready. */
    take(): string[] {
      const files = getState()
      files.forEach(file => releasePreview(file))
      setState([])
      // A file that is still uploading, or can't be used, has no id and drops out here.
      return files.flatMap(file => file.inputId ?? [])
    },
  }
}

export function useMemberFiles() {
  const [{ getState, subscribe, add, remove, take }] = useState(() => createMemberFiles(uploadMemberFile))
  const files = useSyncExternalStore(subscribe, getState)
  // The cleanup empties the set for its side effect: it revokes the thumbnails, which the browser
  // would otherwise hold until the document is unloaded.
  useLifetimeEffect(() => () => void take(), [take])
  return { files, uploading: files.some(file => file.state === 'uploading'), add, remove, take }
}
