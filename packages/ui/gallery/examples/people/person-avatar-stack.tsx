/*
 * Shows stacks of different lengths, then one with its size given.
 */
import { PersonAvatarStack } from '../../../src/people/person-avatar-stack.tsx'
import { Row } from '../../layout.tsx'
import { PHOTO } from './photo.ts'

const PEOPLE = [
  { id: '1', name: 'Ada Lovelace', src: PHOTO },
  { id: '2', name: 'Grace Hopper' },
  { id: '3', name: 'Alan Turing' },
  { id: '4', name: 'Katherine Johnson' },
]

/**
 * slice(0, 0) gives an empty list, so the first stack shows what is left with nobody in it.
 */
export const Sizes = () => (
  <Row>
    {[0, 1, 2, 4].map(count => (
      <PersonAvatarStack key={count} people={PEOPLE.slice(0, count)} label={`${count} people`} slot="fit" />
    ))}
    <PersonAvatarStack people={PEOPLE} label="4 people" size={40} />
  </Row>
)
