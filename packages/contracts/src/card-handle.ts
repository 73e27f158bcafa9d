import { z } from 'zod'

/** What becomes of a username of the public card. The server alone knows the last three. */
export const CardHandleStatus = z.enum([
  'available',
  'length',
  'characters',
  'reserved',
  'unchanged',
  'taken',
  'cooldown',
])
export type CardHandleStatus = z.infer<typeof CardHandleStatus>

export const CARD_HANDLE_COPY = 'You can change your username once every 30 days.'

const PRODUCT = 'zenqo'
export const CARD_RESERVED_HANDLES: readonly string[] = (
  'admin administrator api app apple auth billing capture claim contact dashboard help invite invites legal login ' +
  'logout mcp official privacy root security settings signup staff support system team terms waitlist wallet www ' +
  'zenqo zenqo_support zenqo.official'
).split(' ')

/** The rule that holds before the server is asked. */
export function validateCardHandle(input: string): { handle: string; status: CardHandleStatus } {
  const handle = input.trim().toLowerCase()
  if (handle.length < 3 || handle.length > 30) return { handle, status: 'length' }
  if (!/^[a-z0-9._]+$/.test(handle)) return { handle, status: 'characters' }
  if (handle.startsWith(PRODUCT) || CARD_RESERVED_HANDLES.includes(handle)) return { handle, status: 'reserved' }
  return { handle, status: 'available' }
}
