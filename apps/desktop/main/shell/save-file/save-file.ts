import { randomUUID } from 'node:crypto'
import { rename, rm, writeFile } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import { z } from 'zod'
import type { DesktopShell } from '../../../platform/desktop-shell.ts'
import { answerAppPage } from '../channels/app-page.ts'

const FALLBACK_NAME = 'download'
const MAX_NAME_BYTES = 200
const MAX_EXTENSION_LENGTH = 16

const Request = z.strictObject({ name: z.string().max(10_000), bytes: z.instanceof(Uint8Array) })

/** Lets the app page save bytes to a place that the user picks. */
export function registerSaveFile({ messages, system, windows }: Pick<DesktopShell, 'messages' | 'system' | 'windows'>) {
  answerAppPage(messages, CH.SAVE_FILE, async (untrusted, { content: page }) => {
    const request = Request.safeParse(untrusted).data
    const parent = windows.all().find(({ content }) => content.id === page.id)
    if (!request || !parent) return 'failed'
    const destination = await system.showSaveDialog({ defaultPath: safeFileName(request.name), parent })
    if (!destination) return 'cancelled'
    // A write that fails halfway must not destroy the file that it replaces.
    const partial = join(dirname(destination), `.zenqo-${randomUUID()}.part`)
    try {
      await writeFile(partial, request.bytes, { flag: 'wx' })
      await rename(partial, destination)
      return 'saved'
    } catch {
      await rm(partial, { force: true })
      return 'failed'
    }
  })
}

/** Names come from strangers' mail: none may lead to another directory, be hidden, or disguise its extension. */
export function safeFileName(name: string): string {
  const plain = name.replace(/[/\\:\p{Cc}\p{Bidi_Control}]/gu, '_').replace(/^[.\s]+|[.\s]+$/g, '')
  const extension = extname(plain).length <= MAX_EXTENSION_LENGTH ? extname(plain) : ''
  const stem = plain.slice(0, plain.length - extension.length)
  const { read } = new TextEncoder().encodeInto(stem, new Uint8Array(MAX_NAME_BYTES))
  return stem.slice(0, read) + extension || FALLBACK_NAME
}
