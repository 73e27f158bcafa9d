import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useEffect } from 'react'
import { profileHref } from '../../navigation/addresses.ts'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { useLocalRouter } from '../../navigation/router.ts'

/** Any other value would make the acquisition throw. */
const canLookUp = (value: string) => value.length <= 255 && value.trim() !== '' && !/\p{Cc}/u.test(value)

/** Two rows are enough to tell one match from several. */
function useContactsByPublicId(publicId: string) {
  const isValid = canLookUp(publicId)
  const acquisition = { kind: 'lookup', field: 'linkedin_public_id', value: publicId } as const
  return useRows(
    ({ userId, workspaceId }) =>
      isValid
        ? sql<{ id: string }>`
          SELECT id FROM contacts
          WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND lower(linkedin_public_id) = ${publicId}
            AND is_archived = false
          ORDER BY id LIMIT 2`
        : null,
    { acquisitions: isValid ? [{ table: 'contacts', acquisition }] : [] },
  )
}

/** Replaces the address with that of the one contact who has this LinkedIn profile. */
export function PublicIdResolver({ publicId }: { publicId: string }) {
  const { replace } = useLocalRouter()
  const { data, isLoading, isAcquiring, error, refetch } = useContactsByPublicId(publicId)
  const isSettled = !isLoading && !isAcquiring && !error
  const contactId = isSettled && data.length === 1 ? data[0]?.id : undefined
  useEffect(() => {
    if (contactId) replace(profileHref(contactId))
  }, [contactId, replace])
  usePrimaryViewReady(error !== null || (isSettled && !contactId), error ? 'error' : 'empty')

  if (error) {
    return (
      <div className="grid h-full place-items-center">
        <Button variant="secondary" onClick={() => void refetch()}>
          Could not load this contact. Try again.
        </Button>
      </div>
    )
  }
  if (!isSettled || contactId) return null
  const copy =
    data.length > 1
      ? { title: 'Multiple contacts found', body: 'Open Network to choose the right contact.' }
      : { title: 'Contact not found', body: `No contact in your network matches the LinkedIn profile "${publicId}".` }
  return <EmptyState variant="idle" icon={SEMANTIC_ICONS['action.blockPerson']} {...copy} />
}
