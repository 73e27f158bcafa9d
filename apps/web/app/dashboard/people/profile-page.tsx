import { isUuid } from '@zenqo/contracts/fields.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useParam } from '../navigation/router.ts'
import { ProfileDetail } from './profile/profile-detail.tsx'
import { PublicIdResolver } from './profile/public-id-resolver.tsx'

/** The address names a contact by its id, or by its LinkedIn public id. */
export default function ProfilePage() {
  const id = useParam('id').toLowerCase()
  const scope = useDashboardScope()
  if (!isUuid(id)) return <PublicIdResolver publicId={id} />
  return <ProfileDetail key={`${scope?.userId}:${scope?.workspaceId}:${id}`} contactId={id} />
}
