/*
 * Shows avatars of people and companies, with badges on photos and across the sizes in SIZES.
 */
import { Avatar } from '../../../src/people/avatar.tsx'
import { CompanyAvatar, CompanyProfilePhoto } from '../../../src/people/company-avatar.tsx'
import { Row } from '../../layout.tsx'
import { PHOTO } from './photo.ts'

const SIZES = ['xs', 'sm', 'md', 'lg', 'xl', '2xl'] as const

export const Badges = () => (
  <Row>
    <Avatar rounded src={PHOTO} status="online" size="xl" />
    <Avatar rounded src={PHOTO} status="away" size="xl" />
    <Avatar rounded src={PHOTO} verified size="xl" />
    <Avatar rounded src={PHOTO} count={7} size="xl" />
    <Avatar rounded border src={PHOTO} size="xl" />
  </Row>
)

/**
 * The size also decides the seed: md, the third of six, goes without one, so the unseeded look
 * stands among the seeded ones.
 */
export const Initials = () => (
  <Row>
    {SIZES.map(size => (
      <Avatar key={size} initials="AL" size={size} seed={size === 'md' ? undefined : 'ada'} />
    ))}
  </Row>
)

/**
 * The last element gets no props at all and so shows its defaults.
 */
export const Companies = () => (
  <Row>
    {SIZES.map(size => (
      <CompanyAvatar key={size} size={size} seed={size === 'md' ? undefined : 'Acme'} />
    ))}
    <CompanyProfilePhoto />
  </Row>
)
