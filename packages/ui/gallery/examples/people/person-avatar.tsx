/*
 * Shows a person's avatar by size, by name and with different sources.
 */
import { PersonAvatar } from '../../../src/people/person-avatar.tsx'
import { Row } from '../../layout.tsx'
import { PHOTO } from './photo.ts'

const SIZES = ['xs', 'sm', 'md', 'lg', 'xl', '2xl'] as const
/**
 * The names vary in script, accents and number of words. Each is also a React key, so none may
 * occur twice.
 */
const NAMES = ['Ada Lovelace', 'Grace Hopper', 'Alan Turing', 'Émilie du Châtelet', '山田 太郎', 'Katherine Johnson']

export const Sizes = () => (
  <Row>
    {SIZES.map(size => (
      <PersonAvatar key={size} name="Ada Lovelace" size={size} />
    ))}
  </Row>
)

export const Tones = () => (
  <Row>
    {NAMES.map(name => (
      <PersonAvatar key={name} name={name} size="xl" />
    ))}
  </Row>
)

/**
 * The second source isn't a valid PNG, so the browser can't load it. The last avatar takes its
 * size from a class instead of the size prop.
 */
export const Photos = () => (
  <Row>
    <PersonAvatar name="Ada Lovelace" src={PHOTO} size="xl" alt="Ada Lovelace" />
    <PersonAvatar name="Photo is missing" src="data:image/png;base64,none" size="xl" />
    <PersonAvatar name="" size="xl" />
    <PersonAvatar name="Neutral" seed="" size="xl" />
    <PersonAvatar name="Sized By Class" className="size-24" />
  </Row>
)
