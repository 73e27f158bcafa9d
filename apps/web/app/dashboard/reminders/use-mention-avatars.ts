import { isUuid } from '@zenqo/contracts/fields.ts'
import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import type { Mention } from '@zenqo/local-db/display/mentions.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import type { MentionAvatar } from '@zenqo/ui/mentions/mention-render.tsx'
import { initialsFromName } from '@zenqo/ui/people/initials.ts'
import { useCallback } from 'react'

type Mentioned = Pick<Mention, 'contactId' | 'name'>

/** Returns `MentionRender`'s `resolveAvatar` for these mentions. */
export function useMentionAvatars(mentions: readonly Mentioned[]): (mention: Mentioned) => MentionAvatar {
  const ids = [...new Set(mentions.map(({ contactId }) => contactId.toLowerCase()).filter(isUuid))].sort()
  const { data } = useRows(
    ({ userId, workspaceId }) =>
      ids.length > 0
        ? sql<{ id: string; photo_url: string | null }>`
          SELECT id, photo_url FROM contacts
          WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND NOT is_archived AND id = ANY (${ids}::uuid[])`
        : null,
    { acquisitions: idAcquisitions('contacts', ids) },
  )
  return useCallback(
    ({ contactId, name }) => ({
      src: data.find(({ id }) => id === contactId.toLowerCase())?.photo_url ?? null,
      initials: initialsFromName(name),
    }),
    [data],
  )
}
