import { createHash } from 'node:crypto'
import type { CompanyEnrichmentResult, CompanyQueueItem } from '@zenqo/contracts/linkedin/company-enrichment.ts'
import type { EnrichmentDiff, EnrichmentNext } from '@zenqo/contracts/linkedin/profile-enrichment.ts'
import { expect, test, vi } from 'vitest'
import { createInstantClock } from '../testing/instant-clock.ts'
import { profileOf, uuidOf } from '../testing/payloads.ts'
import { readError, ReadsPausedError } from '../voyager-error.ts'
import { type CompanyRunDeps, runCompanyEnrichmentSync } from './company-run.ts'
import type { ContactPort } from './contact-tick.ts'
import { runEnrichmentSync } from './profile-run.ts'
import { EMPTY_COMPANY_ENRICHMENT_STATE, EMPTY_ENRICHMENT_STATE } from './run-state.ts'

/** The digests below are spelled out as the server computes them. */
const digest = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 16)

function createRun<State>(state: State) {
  const run = {
    state,
    clock: createInstantClock(),
    getState: async () => run.state,
    setState: async (next: State) => void (run.state = next),
    owns: () => true,
    acquireBudget: vi.fn(async () => true),
    recordAnomaly: vi.fn(async () => {}),
    shiftPriorityQueue: async () => undefined,
    log() {},
  }
  return run
}

const ACME = {
  name: 'Acme',
  industries: ['Tools'],
  staffCount: 12,
  fundingData: { lastFundingRound: { announcedOn: { year: 2021 } } },
  logos: { logo: { rootUrl: 'https://media/', artifacts: [{ width: 200, fileIdentifyingUrlPathSegment: 'new' }] } },
}
const ACME_V3 = `v3:${digest('Acme|Tools|NL|2021-01-01|12')}`
const hashBaseline = { name: 'Old', industry: '', hqCountry: 'NL', fundingLastDate: '', staffCount: null }

async function runCompanies(claim: Partial<CompanyQueueItem>, overrides: Partial<CompanyRunDeps> = {}) {
  const run = createRun(EMPTY_COMPANY_ENRICHMENT_STATE)
  const submitted: CompanyEnrichmentResult[] = []
  const deps: CompanyRunDeps = {
    ...run,
    fetchCompanyProfile: async () => ({ data: ACME }),
    isClaimLost: () => false,
    isRefused: error => error === 'refused',
    async getNextCompanyEnrichment(result) {
      if (result) submitted.push(result)
      return result ? null : { linkedinId: 7, name: 'Acme', contactCount: 1, hashBaseline, ...claim }
    },
    ...overrides,
  }
  return { run, submitted, deps, result: await runCompanyEnrichmentSync(deps) }
}

test.each([
  ['unchanged', { payloadHash: ACME_V3 }],
  ['unchanged', { payloadHash: digest('Acme|Tools|NL|2021-01-01'), currentLogoUrl: 'https://media/new' }],
  ['logoOnly', { payloadHash: ACME_V3, currentLogoUrl: null }],
  ['enriched', { payloadHash: `v3:${digest('Acme|Tools|NL|2021-01-01|11')}` }],
  ['enriched', { payloadHash: null }],
])('a company is submitted as %s in case %#', async (type, claim) => {
  const { submitted, result } = await runCompanies(claim)
  expect(submitted).toMatchObject([{ type, linkedinId: 7 }])
  expect(result).toEqual({ status: 'done', processed: 1, errors: 0 })
})

test.each([
  ['a pause after a challenge', new ReadsPausedError('challenge'), { status: 'stopped', errors: 0 }, 0],
  ['a sign-out', readError(401), { status: 'stopped', errors: 0 }, 0],
  ['a rate limit', readError(429), { status: 'backoff', backoffMs: 1_800_000 }, 1],
  ['locked cookies', readError(503), { status: 'backoff', backoffMs: 60_000, errors: 0 }, 0],
  ['five other errors', readError(500), { status: 'stopped', errors: 5 }, 0],
])('%s keeps the company claimed and submits nothing', async (_, error, outcome, anomalies) => {
  const { run, submitted, result } = await runCompanies({}, { fetchCompanyProfile: () => Promise.reject(error) })
  expect(result).toMatchObject(outcome)
  expect(submitted).toEqual([])
  expect(run.state.pendingNext).toMatchObject({ linkedinId: 7 })
  expect(run.recordAnomaly).toHaveBeenCalledTimes(anomalies)
})

test('nothing is read during the cooldown after a rate limit', async () => {
  const fetchCompanyProfile = vi.fn().mockRejectedValue(readError(429))
  const { deps } = await runCompanies({}, { fetchCompanyProfile })
  await deps.clock.sleep(1_200_000)
  expect(await runCompanyEnrichmentSync(deps)).toMatchObject({ status: 'backoff', backoffMs: 600_000 })
  expect(fetchCompanyProfile).toHaveBeenCalledOnce()
})

test.each([
  [500, [{ type: 'failed', linkedinId: 7, error: 'company_not_found' }]],
  [0, []],
])(
  'a company that fails with status %i is tried again half an hour later, and then submits %j',
  async (status, results) => {
    const fetchCompanyProfile = vi.fn(() => Promise.reject(readError(status)))
    const { submitted, deps } = await runCompanies({}, { fetchCompanyProfile })
    for (let minute = 0; minute < 45; minute++) {
      await deps.clock.sleep(60_000)
      if (submitted.length === 0) await runCompanyEnrichmentSync(deps)
    }
    expect(submitted).toEqual(results)
    expect(fetchCompanyProfile).toHaveBeenCalledTimes(6)
  },
)

test.each([
  [5, 0],
  [20, 90],
])(
  '%i companies in a row that LinkedIn does not have hold up the next one for %i minutes',
  async (missing, minutes) => {
    const submitted: CompanyEnrichmentResult[] = []
    const fetchCompanyProfile = vi.fn(async (linkedinId: number) => (linkedinId <= missing ? null : { data: ACME }))
    const { deps } = await runCompanies(
      {},
      {
        fetchCompanyProfile,
        async getNextCompanyEnrichment(result) {
          if (result) submitted.push(result)
          return submitted.length > missing ? null : { linkedinId: submitted.length + 1, name: 'Acme', contactCount: 1 }
        },
      },
    )
    const startedAt = deps.clock.monotonic()
    while (submitted.length <= missing) {
      await deps.clock.sleep(60_000)
      await runCompanyEnrichmentSync(deps)
    }
    expect(Math.floor((deps.clock.monotonic() - startedAt) / 600_000) * 10).toBe(minutes)
    expect(submitted.filter(({ type }) => type === 'failed')).toHaveLength(missing)
    expect(fetchCompanyProfile).toHaveBeenCalledTimes(missing + 1 + minutes / 30)
  },
)

test('a company whose claim is lost is dropped, and the next is asked for without a result', async () => {
  const company = { linkedinId: 7, name: 'Acme', contactCount: 1 }
  const exchange = vi.fn().mockResolvedValueOnce(company).mockRejectedValueOnce('lost').mockResolvedValue(null)
  const { result } = await runCompanies(
    {},
    { getNextCompanyEnrichment: exchange, isClaimLost: error => error === 'lost' },
  )
  expect(result).toEqual({ status: 'no-work', processed: 0, errors: 0 })
  expect(exchange.mock.lastCall).toEqual([])
})

test.each([
  ['away', 'enriched'],
  ['refused', 'failed'],
])('a company is read once, however long the server is %s', async (error, type) => {
  const fetchCompanyProfile = vi.fn(async () => ({ data: ACME }))
  const company = { linkedinId: 7, name: 'Acme', contactCount: 1 }
  const exchange = vi.fn<CompanyRunDeps['getNextCompanyEnrichment']>().mockRejectedValue(error)
  exchange.mockResolvedValueOnce(company)
  const { run, deps } = await runCompanies({}, { fetchCompanyProfile, getNextCompanyEnrichment: exchange })
  await runCompanyEnrichmentSync(deps)
  exchange.mockResolvedValue(null)
  expect(await runCompanyEnrichmentSync(deps)).toMatchObject({ status: 'done', processed: 1 })
  expect(exchange.mock.lastCall).toMatchObject([{ type, linkedinId: 7 }])
  expect(fetchCompanyProfile).toHaveBeenCalledOnce()
  expect(run.acquireBudget).toHaveBeenCalledOnce()
})

const IDA = {
  ...profileOf('ida', { headline: 'Chef' }),
  experience: [
    {
      entityUrn: 'a',
      title: 'Cook',
      companyName: 'Acme',
      location: null,
      description: null,
      isCurrent: true,
      dateRange: { start: { year: 2019, month: 3 } },
    },
  ],
}
const IDA_V3 = `v3:${digest(
  '{"bio":"","certifications":[],"currentCompany":"Acme","currentTitle":"Cook","education":[],"experience":' +
    '[{"companyName":"Acme","isCurrent":true,"startDate":"2019-03","title":"Cook"}],' +
    '"headline":"Chef","languages":[],"locationName":"","skills":[],"volunteer":[]}',
)}`

async function runContacts(claim: Partial<EnrichmentNext>, fetchProfile: ContactPort['fetchProfile'], endless = false) {
  const run = createRun(EMPTY_ENRICHMENT_STATE)
  const submitted: EnrichmentDiff[] = []
  const getNextEnrichment: ContactPort['getNextEnrichment'] = async (_enriched, _priority, diff) => {
    if (diff) submitted.push(diff)
    return submitted.length > 0 && !endless
      ? null
      : { id: uuidOf(1), linkedinPublicId: 'ida', fullName: 'Ida Berg', ...claim }
  }
  const result = await runEnrichmentSync({ ...run, source: { contacts: { fetchProfile, getNextEnrichment } } })
  return { run, submitted, result }
}

test.each<[object, Partial<EnrichmentNext>, unknown]>([
  [{ type: 'unchanged' }, { profileHash: IDA_V3 }, IDA],
  [{ type: 'unchanged' }, { profileHash: digest('Chef|Cook|Acme||1|0') }, IDA],
  [{ type: 'photoOnly', photoUrl: null }, { profileHash: IDA_V3, currentPhotoUrl: 'https://media/old' }, IDA],
  [{ type: 'enriched', profile: { positions: [{ title: 'Cook' }] } }, {}, IDA],
  [{ type: 'failed', error: 'profile_not_found' }, {}, null],
  [{ type: 'failed', error: 'provider_forbidden' }, {}, readError(403)],
])('a contact is submitted as %j in case %#', async (diff, claim, read) => {
  const { submitted } = await runContacts(claim, () =>
    read instanceof Error ? Promise.reject(read) : Promise.resolve(read as null),
  )
  expect(submitted).toMatchObject([diff])
})

test.each([
  ['a pause after a challenge', new ReadsPausedError('challenge'), { status: 'stopped', errors: 0 }],
  ['a rate limit', readError(429), { status: 'backoff', backoffMs: 60_000, errors: 1 }],
])('%s keeps the contact claimed', async (_, error, outcome) => {
  const { run, submitted, result } = await runContacts({}, () => Promise.reject(error))
  expect([result, submitted, run.state.pendingNext]).toMatchObject([outcome, [], { linkedinPublicId: 'ida' }])
})

test('skipped contacts cost no read, grant or pause, and the claim after the hundredth starts the next run', async () => {
  const { run, result } = await runContacts({ action: 'skip' }, () => expect.unreachable(), true)
  expect(result).toEqual({ status: 'done', processed: 100, errors: 0 })
  expect(run.state).toMatchObject({ isRunning: true, processed: 0, pendingNext: { action: 'skip' } })
  expect([run.acquireBudget.mock.calls, run.clock.sleeps]).toEqual([[], []])
})
