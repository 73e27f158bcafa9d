import { PersonAvatar } from './person-avatar.tsx'

interface RecipientOptionContentProps {
  name: string | null
  email: string
  photoUrl: string | null
}

/** One suggestion in a list of recipients. */
export const RecipientOptionContent = ({ name, email, photoUrl }: RecipientOptionContentProps) => (
  <span className="flex min-w-0 items-center gap-2">
    <PersonAvatar name={name ?? email} seed={email} src={photoUrl} pixels={24} className="border border-hairline" />
    <span className="flex min-w-0 flex-col">
      <span className="truncate text-sm text-ink-1">{name ?? email}</span>
      {name && <span className="truncate text-xs text-ink-3">{email}</span>}
    </span>
  </span>
)
