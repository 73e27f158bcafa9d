import { shownFileName } from '@zenqo/contracts/shown-names.ts'
import { MAX_ATTACHMENT_BYTES, MAX_ATTACHMENTS } from '@zenqo/contracts/operations/mail.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { AttachmentRef } from '../../mailbox/attachment-ref.ts'

export interface ComposeAttachment {
  key: string
  filename: string
  mimeType: string
  size: number
  status: 'uploading' | 'ready' | 'error'
  /** From 0 to 100. */
  progress: number
  error: 'too-large' | 'too-many' | 'failed' | null
  ref: AttachmentRef | null
}

interface UploadTarget extends AccountScope {
  draftId: string
}

export type UploadAttachment = (
  file: File,
  options: UploadTarget & { signal: AbortSignal; onProgress(percent: number): void },
) => Promise<AttachmentRef>

type Entries = readonly ComposeAttachment[]

export const attachmentRefs = (entries: Entries): AttachmentRef[] => entries.flatMap(({ ref }) => ref ?? [])

/** Whether the draft was opened, or read again, with this file. */
export const isCarried = ({ key }: ComposeAttachment) => key.startsWith('ref:')

/** A file of the stored draft that no save can carry, so that a save would delete it. */
export const isUnsavable = (entry: ComposeAttachment) => isCarried(entry) && entry.status === 'error'

/** Why one more file doesn't fit, or null. Refused files take no room. */
function admitAttachment(entries: Entries, size: number): ComposeAttachment['error'] {
  const counted = entries.filter(({ status }) => status !== 'error')
  if (counted.length >= MAX_ATTACHMENTS) return 'too-many'
  return counted.reduce((total, entry) => total + entry.size, size) > MAX_ATTACHMENT_BYTES ? 'too-large' : null
}

function carried(refs: readonly AttachmentRef[]): Entries {
  const entries: ComposeAttachment[] = []
  for (const ref of refs) {
    const { filename, mimeType, size } = ref
    const error = admitAttachment(entries, size)
    const status = error ? 'error' : 'ready'
    entries.push({
      key: `ref:${ref.id}`,
      filename: shownFileName(filename),
      mimeType,
      size,
      status,
      progress: 100,
      error,
      ref: error ? null : ref,
    })
  }
  return entries
}

interface AttachmentListOptions {
  initial: readonly AttachmentRef[]
  upload(): UploadAttachment | undefined
  target(): UploadTarget | null
}

export type AttachmentList = ReturnType<typeof createAttachmentList>

/** The files of one draft: those that it came with, and those that upload while the user writes. */
export function createAttachmentList(options: AttachmentListOptions) {
  const { getState: latest, setState, subscribe } = createObservable(carried(options.initial))
  const uploads = new Map<string, AbortController>()
  const isUploading = () => latest().some(({ status }) => status === 'uploading')

  function addOne(file: File) {
    const key = crypto.randomUUID()
    const upload = options.upload()
    const target = options.target()
    const error = admitAttachment(latest(), file.size) ?? (upload && target ? null : 'failed')
    const mimeType = file.type || 'application/octet-stream'
    const status = error ? 'error' : 'uploading'
    setState([
      ...latest(),
      { key, filename: shownFileName(file.name), mimeType, size: file.size, status, progress: 0, error, ref: null },
    ])
    if (error || !upload || !target) return

    const controller = new AbortController()
    const { signal } = controller
    uploads.set(key, controller)
    function update(changes: Partial<ComposeAttachment>) {
      if (!signal.aborted) setState(latest().map(entry => (entry.key === key ? { ...entry, ...changes } : entry)))
    }
    const onProgress = (percent: number) => update({ progress: Math.max(0, Math.min(percent, 100)) })
    upload(file, { ...target, signal, onProgress }).then(
      ref => update({ status: 'ready', progress: 100, ref }),
      () => update({ status: 'error', error: 'failed' }),
    )
  }

  function remove(key: string) {
    uploads.get(key)?.abort()
    setState(latest().filter(entry => entry.key !== key))
  }

  return {
    latest,
    subscribe,
    remove,
    /** A file that still uploads is in no stored draft yet. */
    replace: (refs: readonly AttachmentRef[]) =>
      setState([...carried(refs), ...latest().filter(({ status }) => status === 'uploading')]),
    add: (files: Iterable<File>) => [...files].forEach(addOne),
    abortUploads() {
      for (const { key, status } of latest()) if (status === 'uploading') remove(key)
    },
    /** Resolves once nothing is uploading. */
    settled: () =>
      new Promise<void>(resolve => {
        if (!isUploading()) return resolve()
        const stop = subscribe(() => {
          if (isUploading()) return
          stop()
          resolve()
        })
      }),
  }
}
