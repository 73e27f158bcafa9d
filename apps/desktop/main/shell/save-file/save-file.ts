/*
 * Answers the app page's request to save bytes. The request is validated, a dialog that starts
 * from a cleaned name yields the destination, writeChosenFile puts the bytes there, and macOS then
 * gets its quarantine mark.
 */
import { extname } from 'node:path'
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import type { DesktopShell } from '../../../platform/desktop-shell.ts'
import { answerAppPage } from '../channels/app-page.ts'
import { quarantine } from './quarantine.ts'
import { writeChosenFile } from './write-chosen-file.ts'

const FALLBACK_NAME = 'download'
/**
 * Counts the stem alone. An extension of 16 UTF-16 units, its dot among them, adds at most 46
 * bytes, which keeps a name below the 255 that common file systems allow.
 */
const MAX_NAME_BYTES = 200
const MAX_EXTENSION_LENGTH = 16

const Request = z.strictObject({ name: z.string().max(10_000), bytes: z.instanceof(Uint8Array) })

/** Lets the app page save bytes to a place that the user picks. */
export function registerSaveFile({ messages, process, system, windows }: DesktopShell, time: Time) {
  answerAppPage(messages, CH.SAVE_FILE, async (untrusted, { content: page }) => {
    const request = Request.safeParse(untrusted).data
    const parent = windows.all().find(({ content }) => content.id === page.id)
    if (!request || !parent) return 'failed'
    const destination = await system.showSaveDialog({ defaultPath: safeFileName(request.name), parent })
    if (!destination) return 'cancelled'
    try {
      await writeChosenFile(destination, 0o666, file => file.writeFile(request.bytes))
    } catch {
      return 'failed'
    }
    // Must follow the write: a rename puts another file at this path, and a mark set earlier would
    // go with the old one.
    if (process.platform === 'darwin') await quarantine(destination, time.now())
    return 'saved'
  })
}

/** Names come from strangers' mail: none may lead to another directory, be hidden, or disguise its extension. */
export function safeFileName(name: string): string {
  const plain = name.replace(/[/\\:\p{Cc}\p{Bidi_Control}]/gu, '_').replace(/^[.\s]+|[.\s]+$/g, '')
  const extension = extname(plain).length <= MAX_EXTENSION_LENGTH ? extname(plain) : ''
  const stem = plain.slice(0, plain.length - extension.length)
  // encodeInto stops before a character that does not fit whole, and `read` counts UTF-16 units,
  // so the slice below cannot split one.
  const { read } = new TextEncoder().encodeInto(stem, new Uint8Array(MAX_NAME_BYTES))
  return stem.slice(0, read) + extension || FALLBACK_NAME
}
