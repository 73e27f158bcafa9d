import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import { storedText } from '../../../window/stored-text.ts'

// A newly installed extension marks the page only after a reload, so the tab remembers what the user was doing.

const INSTALL_KEY = 'zenqo_linkedin_installing'

const Intent = z.object({ userId: z.string(), reloads: z.number(), expiresAt: z.number() })
const stored = storedText('sessionStorage', INSTALL_KEY)

export function installationIntent(now = Date.now()) {
  const intent = parseJsonAs(Intent, stored.read())
  return intent && intent.expiresAt > now ? intent : null
}

export const saveInstallationIntent = (intent: z.infer<typeof Intent>): boolean => stored.write(JSON.stringify(intent))

export const pendingLinkedInInstall = (userId: string, now?: number) => installationIntent(now)?.userId === userId

export const clearLinkedInInstallIntent = () => void stored.write(null)
