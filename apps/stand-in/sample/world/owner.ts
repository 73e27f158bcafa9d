import { placeOf } from './places.ts'
import { createRandom } from './random.ts'

/** The user whose workspace this is. */
export function createOwner(seed: string) {
  const random = createRandom(`${seed} owner`)
  return {
    userId: random.uuid(),
    workspaceId: random.uuid(),
    contactId: random.uuid(),
    profileId: random.uuid(),
    firstName: 'Robin',
    lastName: 'Lindgren',
    name: 'Robin Lindgren',
    title: 'Head of Partnerships',
    handle: 'robin-lindgren',
    phone: '+44 20 7946 0123',
    place: placeOf('London'),
    portraitPath: '/sample/portraits/woman-robin.svg',
    work: { id: random.uuid(), provider: 'gmail', email: 'robin.lindgren@tidewell.example' },
    personal: { id: random.uuid(), provider: 'outlook', email: 'robin.lindgren@postbox.example' },
  }
}
export type Owner = ReturnType<typeof createOwner>
export type MailAccount = Owner['work']
