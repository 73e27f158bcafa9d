/*
 * Keys the page by record id, so another group starts with fresh state.
 */
import { useRecordId } from '../navigation/record-page.ts'
import { GroupDetail } from './detail/group-detail.tsx'

export default function GroupDetailPage() {
  const id = useRecordId()
  return <GroupDetail key={id} id={id} />
}
