import { Fragment, type ElementType, type MouseEvent } from 'react'
import { initialsFromName } from '../people/initials.ts'
import { PersonAvatar } from '../people/person-avatar.tsx'
import { cn } from '../styles/class-names.ts'
import { buildSegments, type Mention, type MentionValue, TRIGGER_CHAR } from './mention-value.ts'
import { MENTION_ID_ATTR, MENTION_KIND_ATTR } from './pill-element.ts'

interface MentionRenderProps {
  value: MentionValue
  /** Where a person's mention leads. Default: their profile. */
  hrefFor?: (contactId: string) => string
  /** In place of following the link. */
  onMentionClick?: (mention: Mention) => void
  /** Default: initials alone. */
  resolveAvatar?: (mention: Mention) => MentionAvatar | null
  /** Default: "span". */
  as?: ElementType
  className?: string
}
export interface MentionAvatar {
  src: string | null
  initials: string
}

export const defaultHrefFor = (contactId: string) => `/dashboard/profile/${contactId}`

/** Shows a text in which every mention is a link. */
export function MentionRender({
  value,
  hrefFor = defaultHrefFor,
  onMentionClick,
  resolveAvatar,
  as: Element = 'span',
  className,
}: MentionRenderProps) {
  return (
    <Element className={cn('wrap-break-word whitespace-pre-wrap', className)}>
      {buildSegments(value).map(({ text, mention }, place) =>
        mention ? (
          <MentionChip
            key={place}
            mention={mention}
            text={text}
            avatar={resolveAvatar?.(mention) ?? null}
            href={mention.kind ? `/dashboard/companies/${mention.contactId}` : hrefFor(mention.contactId)}
            onClick={onMentionClick}
          />
        ) : (
          <Fragment key={place}>{text}</Fragment>
        ),
      )}
    </Element>
  )
}

function MentionChip({
  mention,
  text,
  avatar,
  href,
  onClick,
}: {
  mention: Mention
  text: string
  avatar: MentionAvatar | null
  href: string
  onClick: MentionRenderProps['onMentionClick']
}) {
  const initials = avatar?.initials || initialsFromName(mention.name)
  const follow = (event: MouseEvent) => {
    if (!onClick) return
    event.preventDefault()
    onClick(mention)
  }
  return (
    <a
      href={href}
      {...{ [MENTION_ID_ATTR]: mention.contactId, [MENTION_KIND_ATTR]: mention.kind }}
      className="mention-chip"
      onClick={follow}
    >
      <PersonAvatar
        name={mention.name}
        src={avatar?.src}
        initials={initials}
        pixels={16}
        // Initials of the usual share would be too small to read. A grid would be copied with line breaks around it.
        className={cn(
          'inline-block text-center *:text-[8px]! *:leading-4!',
          mention.kind ? 'rounded-xs' : 'rounded-full',
        )}
      />
      {text.startsWith(TRIGGER_CHAR) ? text.slice(TRIGGER_CHAR.length) : text}
    </a>
  )
}
