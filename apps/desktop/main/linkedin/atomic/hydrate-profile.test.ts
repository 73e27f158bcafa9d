import { expect, test } from 'vitest'
import type { VoyagerProfile } from '../parsing/records.ts'
import { profileOf } from '../testing/payloads.ts'
import { createImmediateAtomicReadGate } from './gate.ts'
import { executeHydrateProfileRead } from './hydrate-profile.ts'

const ADA = profileOf('ada', { lastName: '' })

const hydrate = (changes: Partial<VoyagerProfile>) =>
  executeHydrateProfileRead(
    { publicId: 'ada' },
    {
      fetchProfile: async () => ({ ...ADA, ...changes }),
      budget: createImmediateAtomicReadGate(),
      time: { now: () => 0 },
    },
  )

test('a profile is trimmed, cut and freed of unusable entries', async () => {
  const position = {
    entityUrn: '',
    title: 'Chief',
    companyName: 'Acme',
    location: ' ',
    description: null,
    isCurrent: false,
  }
  const read = await hydrate({
    firstName: 'Ada',
    headline: `${'x'.repeat(1999)}🙂`,
    skills: ['Go', 'go ', 'GO', ''],
    languages: ['l'.repeat(150)],
    experience: [
      { ...position, dateRange: { start: { year: 2019, month: 3 }, end: { year: 2020, month: 13 } } },
      { ...position, companyName: '' },
    ],
  })
  if (!read.ok) throw new Error(read.errorCode)
  const { fullName, headline, skills, languages, pastExperience, education } = read.resultJson
  expect([fullName, headline?.length, skills, languages?.[0]?.length, education]).toEqual([
    'Ada',
    1999,
    ['Go'],
    100,
    undefined,
  ])
  expect(pastExperience).toStrictEqual([
    { companyName: 'Acme', title: 'Chief', startDate: '2019-03', endDate: '2020', isCurrent: false },
  ])
})

test('a photo that is not served over HTTPS makes the profile unmappable', async () => {
  expect(await hydrate({ photoUrl: 'http://media.example/ada' })).toEqual({
    ok: false,
    errorCode: 'unmappable_profile',
  })
})
