import { indexProfileAnswer, parseProfileResponse } from '../parsing/profile.ts'

// Voyager answers, as small as the parsers allow. A member's vanity name is also the id in their URN.

export const urnOf = (name: string) => `urn:li:fsd_profile:${name}`
export const uuidOf = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

export const profileEntity = (name: string, more: object = {}) => ({
  $type: 'com.linkedin.voyager.dash.identity.profile.Profile',
  entityUrn: urnOf(name),
  publicIdentifier: name,
  firstName: name,
  lastName: 'Berg',
  ...more,
})

export const profileOf = (name: string, more: object = {}) =>
  parseProfileResponse(indexProfileAnswer({ included: [profileEntity(name, more)] }), name)!

export const mePayload = (name: string) => ({ data: { plainId: 7 }, included: [profileEntity(name)] })

export const connectionsPayload = (members: object[], total = members.length) => ({
  data: { elements: members.map(connectedMember => ({ connectedMember })), paging: { total } },
})

export const batchPayload = (names: string[]) => ({
  data: { results: Object.fromEntries(names.map(name => [name, urnOf(name)])) },
  included: names.map(name => profileEntity(name)),
})
