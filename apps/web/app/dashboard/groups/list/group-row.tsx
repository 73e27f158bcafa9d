/*
 * Maps one group to a feed row: faces in front, then name, identity mark and count, with the last
 * contact time at the end. Ordinary groups get no mark, and a group without a last contact gets no
 * time.
 */
import { PersonAvatarStack } from '@zenqo/ui/people/person-avatar-stack.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { FeedRow } from '../../pieces/feed-row.tsx'
import type { GroupHubItem } from '../data/use-groups-hub.ts'
import { GroupIdentityMark } from '../group-identity-mark.tsx'
import { groupRowCount } from './count-copy.ts'

export function GroupRow({ group, onActivate }: { group: GroupHubItem; onActivate: () => void }) {
  // A missing name becomes an empty string here, while the photo address is passed on unchanged,
  // null included.
  const faces = group.faces.map(face => ({ id: face.id, name: face.full_name ?? '', src: face.photo_url }))
  return (
    <FeedRow
      activationLabel={`Open ${group.name}`}
      onActivate={onActivate}
      leading={<PersonAvatarStack people={faces} label="Group members" />}
      name={group.name}
      mark={group.identity !== 'ordinary' && <GroupIdentityMark kind={group.identity} size={16} />}
      line={groupRowCount(group)}
      trailing={group.lastTouchAt && <Time iso={group.lastTouchAt} mode="relative" className="type-meta text-ink-4" />}
    />
  )
}
