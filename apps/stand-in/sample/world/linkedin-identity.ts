import type { Person } from './people.ts'
import { createRandom, type Random } from './random.ts'

// What the sample's rows and the stand-in LinkedIn site must agree on. The owner has a `profileId` too.

type HasProfile = Pick<Person, 'profileId'>

/** LinkedIn's member ids all begin this way. */
export const memberIdOf = ({ profileId }: HasProfile) => `ACoAA${profileId.replaceAll('-', '')}`
export const profileUrnOf = (person: HasProfile) => `urn:li:fsd_profile:${memberIdOf(person)}`

/** The first draw of a person's own series. */
export const drawIsConnection = (random: Random) => random.chance(0.88)
export const isConnection = (person: Person) => drawIsConnection(createRandom(person.id))
