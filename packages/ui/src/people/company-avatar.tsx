import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { cn } from '../styles/class-names.ts'
import { Avatar, type AvatarProps } from './avatar.tsx'

const CORNERS = 'rounded-[18%]'

export const CompanyAvatar = ({ className, contentClassName, ...props }: AvatarProps) => (
  <Avatar
    placeholderIcon={SEMANTIC_ICONS['placeholder.company']}
    {...props}
    rounded={false}
    className={cn(CORNERS, className)}
    contentClassName={cn(CORNERS, contentClassName)}
  />
)

const PHOTO_BOXES = { sm: 'size-18', md: 'size-24', lg: 'size-40' } as const

interface CompanyProfilePhotoProps extends Pick<AvatarProps, 'src' | 'alt' | 'placeholder' | 'className'> {
  /** Default: "md". */
  size?: keyof typeof PHOTO_BOXES
}

/** The large picture at the head of a company's page. */
export const CompanyProfilePhoto = ({ size = 'md', className, ...props }: CompanyProfilePhotoProps) => (
  <CompanyAvatar {...props} size="2xl" className={cn(PHOTO_BOXES[size], className)} />
)
