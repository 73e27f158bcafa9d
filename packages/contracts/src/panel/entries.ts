import { z } from 'zod'
import { freeObject, mailAddress, trimmedText, units, uuid } from '../fields.ts'

// What a panel lists and lets the user write.

const content = trimmedText(1, 20_000)
export const PanelContentCreate = z.object({ content })
export const PanelContentUpdate = z.object({ id: uuid, content })
export const PanelItemId = z.object({ id: uuid })
export const PanelStringId = z.object({ id: z.string() })

export const PanelTimelineEvent = z.object({
  id: z.string(),
  type: z.string(),
  timestamp: z.string(),
  data: freeObject,
})
export const PanelTimelinePage = z.object({ events: z.array(PanelTimelineEvent), nextCursor: z.string().nullable() })

export const PanelEmailRequest = z.object({
  id: uuid,
  subject: trimmedText(1, 998),
  body: trimmedText(1, 100_000),
  address: z.string().trim().toLowerCase().check(units(0, 254)).pipe(mailAddress).optional(),
})
