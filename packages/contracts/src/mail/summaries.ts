import { z } from 'zod'

/** The envelope of every `/api/inbox/…` response: whose data it is, and from when. */
export const ServerSummary = z.object({
  userId: z.string(),
  workspaceId: z.string(),
  asOf: z.string(),
  data: z.unknown(),
})
export type ServerSummary<Data = unknown> = Omit<z.infer<typeof ServerSummary>, 'data'> & { data: Data }

export const COUNTED_FOLDERS = ['inbox', 'sent', 'drafts', 'archive', 'trash', 'spam', 'starred'] as const
export type CountedFolder = (typeof COUNTED_FOLDERS)[number]

/** A folder that is missing has an unknown count. */
export const FolderCounts = z.object(Object.fromEntries(COUNTED_FOLDERS.map(name => [name, z.number().nullish()])))

export const FrequentRecipients = z.array(z.object({ email: z.string(), name: z.string().nullish() }))
