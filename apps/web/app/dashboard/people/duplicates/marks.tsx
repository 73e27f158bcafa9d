import type { HandleChannel } from '@zenqo/contracts/identity-handles.ts'
import { LinkedinGlyph, WhatsappGlyph } from '@zenqo/ui/icons/brand-glyphs.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { portraitRadius } from '@zenqo/ui/people/portrait-geometry.ts'
import type { Candidate } from './duplicate-items.ts'

const MailGlyph = SEMANTIC_ICONS['action.email']
const CHANNEL_NAME = { linkedin: 'LinkedIn', whatsapp: 'WhatsApp', email: 'Email', phone: 'Phone' }
const TILE_PX = 32

export function ChannelMark({ channel, size }: { channel: HandleChannel; size: number }) {
  if (channel === 'linkedin') return <LinkedinGlyph aria-hidden="true" size={size} className="shrink-0" />
  if (channel === 'whatsapp') return <WhatsappGlyph aria-hidden="true" size={size} className="shrink-0" />
  return <MailGlyph aria-hidden="true" size={size + 1} className="shrink-0" />
}

export const ChannelMarks = ({ channels }: { channels: readonly HandleChannel[] }) => (
  <span className="flex shrink-0 items-center gap-2 text-ink-4">
    {channels.map(channel => (
      <span key={channel} role="img" aria-label={CHANNEL_NAME[channel]} title={CHANNEL_NAME[channel]}>
        <ChannelMark channel={channel} size={12} />
      </span>
    ))}
  </span>
)

type Portrayed = Pick<Candidate, 'name' | 'photoUrl'>

/** The first person, overlapped by the second or by the number of all others. */
export function DuplicateStack({ people, label }: { people: readonly Portrayed[]; label: string }) {
  const portrait = (person: Portrayed | undefined) =>
    person && <PersonAvatar pixels={TILE_PX} name={person.name} src={person.photoUrl} />
  return (
    <span role="img" aria-label={label} className="flex w-13 shrink-0">
      {portrait(people[0])}
      <span
        className="type-meta relative -ml-3 grid size-8 shrink-0 place-items-center bg-surface-3 text-ink-2 ring-[2.5px] ring-(--portrait-stack-ring,var(--surface-0))"
        style={{ borderRadius: portraitRadius(TILE_PX) }}
      >
        {people.length > 2 ? `+${people.length - 1}` : portrait(people[1])}
      </span>
    </span>
  )
}
