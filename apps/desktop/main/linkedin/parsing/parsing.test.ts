import * as fc from 'fast-check'
import { expect, test } from 'vitest'
import { connectionsPayload, profileEntity, urnOf } from '../testing/payloads.ts'
import { parseConnectionsResponse } from './connections.ts'
import { extractCompanyLogoUrl } from './photos.ts'
import { indexProfileAnswer, parseProfileResponse } from './profile.ts'
import { parseSelfRealtimeContext } from './self.ts'

const image = (...widths: number[]) => ({
  rootUrl: 'https://media/',
  artifacts: widths.map((width, index) => ({ width, fileIdentifyingUrlPathSegment: `${index}` })),
})
const entity = (type: string, entityUrn: string, more: object) => ({
  $type: `com.linkedin.${type}`,
  entityUrn,
  ...more,
})
const collection = (entityUrn: string, elements: unknown[], total = elements.length) => ({
  entityUrn,
  '*elements': elements,
  paging: { start: 0, total },
})
const parseIda = (references: object, ...included: object[]) =>
  parseProfileResponse(indexProfileAnswer({ included: [profileEntity('ida', references), ...included] }), 'ida')!

test('connections take what is there, and those without a name are counted', () => {
  const payload = connectionsPayload([
    profileEntity('ida', { headline: 'Engineer at Acme at Night' }),
    profileEntity('jon', {
      headline: 'Chef at home',
      '*company': 'urn:acme',
      profilePicture: { displayImageReference: { vectorImage: image(100, 400, 400) } },
    }),
    { entityUrn: urnOf('ACoAAB') },
    { firstName: 'Nobody' },
  ])
  const included = [{ entityUrn: 'urn:acme', name: 'Acme' }]
  expect(parseConnectionsResponse({ ...payload, included }, 0, 1000)).toMatchObject({
    connections: [
      { currentTitle: 'Engineer', currentCompany: 'Acme at Night', currentCompanyUrn: null },
      { currentTitle: 'Chef', currentCompany: 'Acme', currentCompanyUrn: 'urn:acme', photoUrl: 'https://media/1' },
      { publicIdentifier: 'ACoAAB', linkedinUrl: 'https://www.linkedin.com/in/ACoAAB/' },
    ],
    paging: { start: 0, count: 1000, total: 4 },
    dropped: 1,
  })
})

test('positions come current first, then by their start, and never from another member', () => {
  const position = (title: string, start: object, end?: object) =>
    entity('Position', title, { title, dateRange: { start, end } })
  const ended = { year: 2024 }
  const positions = [
    position('december', { year: 2019, month: 12 }, ended),
    position('no month', { year: 2020 }, ended),
    position('march', { year: 2020, month: 3 }, ended),
    position('current', { year: 2010 }),
  ]
  const profile = parseIda(
    { '*profilePositionGroups': 'groups' },
    collection('groups', [entity('PositionGroup', 'group', { '*profilePositionInPositionGroup': 'positions' })]),
    collection('positions', positions),
    position('a stranger’s', { year: 2025 }),
  )
  expect(profile.experience.map(({ title }) => title)).toEqual(['current', 'march', 'no month', 'december'])
  expect(profile).toMatchObject({
    currentTitle: 'current',
    sectionCoverage: { experience: { state: 'complete', received: 1 } },
  })
})

const skill = (name: string) => entity('Skill', 'skill', { name })
test.each([
  ['complete', [collection('skills', ['skill']), skill('Go'), skill('Go')], ['Go']],
  ['partial', [collection('skills', ['skill'], 120), skill('Go')], ['Go']],
  ['empty', [collection('skills', [])], []],
  ['unknown', [collection('skills', ['skill']), skill('Go'), skill('Rust')], []],
  ['unknown', [collection('skills', ['skill']), entity('Language', 'skill', { name: 'Dutch' })], []],
  ['unknown', [], []],
])('a section is %s in case %#', (state, included, skills) => {
  const cursors = state === 'partial' ? [{ start: 1, total: 120, count: 20, parentUrn: urnOf('ida') }] : []
  expect(parseIda({ '*profileSkills': 'skills' }, ...included)).toMatchObject({
    skills,
    sectionCoverage: { skills: { state, cursors } },
  })
})

test('pronouns are kept once, in their first form', () => {
  const references = { pronouns: 'she/her', pronoun: ' She/Her ', pronounUnion: { customPronoun: ['they/them', 1] } }
  expect(parseIda(references).pronouns).toEqual(['she/her', 'they/them'])
})

test.each([
  [[100, 200, 400], 'https://media/1'],
  [[100, 150], 'https://media/1'],
  [[], null],
])('among the logo widths %j the first wide enough, or the last, is taken', (widths, url) => {
  expect(extractCompanyLogoUrl({ data: { logos: { logo: image(...widths) } } })).toBe(url)
})

test('the signed-in member needs a name, a number and a profile URN', () => {
  const included = [{ publicIdentifier: '', objectUrn: 'urn:li:member:1x' }, { entityUrn: urnOf('ACoAAB') }]
  const data = { plainId: 42, miniProfile: { publicIdentifier: 'ida' } }
  expect(parseSelfRealtimeContext({ data, included })).toMatchObject({
    memberId: '42',
    publicIdentifier: 'ida',
    fsdProfileUrn: urnOf('ACoAAB'),
  })
  expect(parseSelfRealtimeContext({ data })).toBeNull()
})

test('no member of any type makes a parser throw', () => {
  const names = [
    'miniProfile',
    'company',
    '*company',
    'profilePicture',
    'picture',
    'geoLocation',
    'headline',
    'pronouns',
  ]
  const members = fc.dictionary(fc.constantFrom(...names, '*profileSkills', 'publicIdentifier'), fc.jsonValue())
  fc.assert(
    fc.property(members, more => {
      const ida = profileEntity('ida', more)
      parseConnectionsResponse(connectionsPayload([ida, { publicIdentifier: '\ud800' }]), 0, 1)
      parseProfileResponse(indexProfileAnswer({ included: [ida, null, []] }), 'ida')
      parseSelfRealtimeContext({ data: more, included: [ida] })
    }),
  )
})
