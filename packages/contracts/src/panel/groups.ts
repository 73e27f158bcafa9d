import { z } from 'zod'
import { uuid } from '../fields.ts'

export const PanelGroup = z.object({
  id: uuid,
  name: z.string(),
  color: z.string().nullable(),
  identity: z.enum(['top_20', 'nurture', 'ordinary']),
})

export const PanelGroupMembership = z.object({ groupId: uuid, member: z.boolean() })
