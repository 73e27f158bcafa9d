import { z } from 'zod'
import { uuid } from './fields.ts'
import { HANDLE_CHANNELS } from './identity-handles.ts'

/** An address, number or account that is linked to a contact. */
export type ContactChannel = z.infer<typeof ContactChannelSchema>
export const ContactChannelSchema = z.object({
  identityId: uuid,
  channel: z.enum(HANDLE_CHANNELS),
  label: z.string(),
  value: z.string(),
  href: z.string(),
})
