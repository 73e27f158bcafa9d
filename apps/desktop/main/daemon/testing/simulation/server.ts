import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { urnOf, uuidOf } from '../../../linkedin/testing/payloads.ts'
import type { ServerTransport, ServerTransportRequest, ServerTransportResponse } from '../../../server/transport.ts'
import type { Chance } from './chance.ts'
import type { Rules } from './rules.ts'

/** As far as the server looks into what it gets. */
interface Body {
  operation?: string
  requestId?: string
  claim?: boolean
  limit?: number
  priorityContactId?: string
  result?: { ok?: boolean; jobId?: string; errorCode?: string; outcome?: string; type?: string; linkedinId?: number }
  submissions?: {
    id: string
    profile?: object
    receipt?: { classification: string }
    providerStatus?: number | null
  }[]
}

export const SERVER_TROUBLES = [
  'is away',
  'loses answers',
  'fails',
  'garbles',
  'denies access',
  'only acknowledges',
  'switches off',
  'pauses jobs',
] as const
type ServerTrouble = (typeof SERVER_TROUBLES)[number]

/** Routes, by the end of their path and the operation, that can fail alone. */
export const ROUTES = [
  'linkedin-access',
  'poll',
  'bulk',
  'batch',
  'batch seal',
  'batch claim',
  'batch apply',
  'identity',
  'identity claim',
  'identity apply',
  'next',
  'jobs',
  'ops',
] as const
export const ROUTE_FAULTS = [403, 404, 422, 500, 'a web page', 'nothing', 'a lost answer'] as const

const FIRST_PASS_SIZE = 100
const IDLE = { active: true, claims: [], acknowledgements: [] }

/** A server with work for every lane at any time. It can be in trouble. */
export function createServer({ time, chance, rules }: { time: Time; chance: Chance; rules: Rules }) {
  let lastId = 0
  const names = new Map<string, string>()
  /** Claims are bound to the request that took them. */
  const claimed = new Map<string, string[]>()
  /** The profile that each fleet job has led to, by the job's id, which is its contact's too. */
  const fleetReads = new Map<string, string>()
  let leftInPass = 0
  /** Handed out until its result has arrived, as the company is. */
  let fleetJobId: string | null = null
  let companyId = 0
  let jobRestsUntil = 0
  const server = {
    trouble: null as ServerTrouble | null,
    brokenRoute: null as { route: (typeof ROUTES)[number]; fault: (typeof ROUTE_FAULTS)[number] } | null,
    transport: { request } satisfies ServerTransport,
  }

  function newIds(lane: string, count: number) {
    return Array.from({ length: count }, () => {
      const id = uuidOf(++lastId)
      names.set(id, `${lane}-${lastId}`)
      return id
    })
  }
  function claimsOf(lane: string, requestId: string, count: number) {
    const ids = claimed.get(requestId) ?? newIds(lane, count)
    claimed.set(requestId, ids)
    return ids.filter(id => names.has(id)).map(id => ({ id, profileUrn: urnOf(names.get(id)!) }))
  }
  function settle(submissions: Body['submissions'] = []) {
    for (const { id, profile, receipt, providerStatus } of submissions) {
      // Without an answer of LinkedIn the profile only comes again.
      const isAnswer = receipt ? receipt.classification !== 'transport' : providerStatus !== null
      if (!profile && isAnswer && names.has(id)) rules.onReportedFailure(names.get(id)!)
      names.delete(id)
    }
    return submissions.map(({ id }) => id)
  }

  const routes: Record<string, (body: Body) => unknown> = {
    'linkedin-access': () => ({ allowed: server.trouble !== 'denies access' }),
    poll({ claim, result }) {
      if (result?.ok === false)
        rules.onReportedFailure(fleetReads.get(result.jobId!) ?? `fleet job ${result.errorCode}`)
      if (result) fleetJobId = null
      const isWanted = claim && (fleetJobId || chance.next() < 0.6)
      const jobId = isWanted && (fleetJobId ??= uuidOf(++lastId))
      return {
        next: jobId ? { jobId, kind: 'linkedin.enrich_contact', payload: { contactId: jobId } } : null,
        sync: { due: ['self', 'connections', 'profiles', 'companies', 'messages'] },
      }
    },
    bulk() {
      leftInPass = FIRST_PASS_SIZE
      return { created: 1, updated: 0, duplicates: 0, total: 1, initialEnrichmentActive: true }
    },
    batch({ operation, requestId = '', submissions }) {
      const acknowledgements = settle(submissions).map(id => ({ id, status: 'applied' }))
      leftInPass -= acknowledgements.length
      const claims = operation === 'claim' && leftInPass > 0 ? claimsOf('first', requestId, 25) : []
      return {
        ...IDLE,
        active: server.trouble !== 'switches off',
        complete: leftInPass <= 0,
        acknowledgements:
          server.trouble === 'only acknowledges' && operation === 'claim'
            ? [{ id: uuidOf(1), status: 'applied' }]
            : acknowledgements,
        claims:
          server.trouble === 'only acknowledges' ? [] : claims.map(claim => ({ ...claim, claimToken: requestId })),
        remaining: 0,
        unavailable: 0,
        retryAfterMs: 0,
      }
    },
    identity({ operation, requestId = '', limit = 1, priorityContactId, submissions }) {
      if (server.trouble === 'switches off') return { ...IDLE, active: false }
      const acknowledgements = settle(submissions).map(id => ({ id, accepted: true }))
      if (operation !== 'claim') return { ...IDLE, acknowledgements }
      if (server.trouble === 'only acknowledges') {
        return { ...IDLE, acknowledgements: [{ id: uuidOf(1), accepted: true }] }
      }
      const claims = claimsOf('identity', requestId, Math.min(limit, Math.ceil(chance.between(0, 25))))
      const [first] = claims
      if (priorityContactId && first) {
        // A job that comes again is about the same person.
        const name = fleetReads.get(priorityContactId) ?? names.get(first.id)!
        fleetReads.set(priorityContactId, name)
        names.set(first.id, name)
        first.profileUrn = urnOf(name)
      }
      return { ...IDLE, claims: claims.map(claim => ({ ...claim, contactId: null, address: null, mode: 'urn' })) }
    },
    next({ result }) {
      if (result?.type === 'failed') rules.onReportedFailure(`company-${result.linkedinId}`)
      if (result || !companyId) companyId = ++lastId
      return { next: { linkedinId: companyId, name: 'Fjord', contactCount: 1, payloadHash: null } }
    },
    jobs: () => ({ jobs: time.monotonic() < jobRestsUntil ? [] : [jobWith()] }),
    claim: () => jobWith(),
    wake: () => sleep(time, 20_000).then(() => ({ wake: true, at: new Date().toISOString() })),
  }
  const job = { seq: 1 }
  function jobWith() {
    if (server.trouble !== 'pauses jobs') {
      return { job: { id: 'a' }, ops: [{ seq: job.seq, op: 'profiles', urns: [urnOf(`job-${job.seq}`)] }] }
    }
    const resumeAfter = new Date(time.now() - 300_000).toISOString()
    return { job: { id: 'a', state: 'paused', stateReason: 'budget', resumeAfter }, ops: [] }
  }
  function takeOp(seq: number, { result }: Body) {
    // It comes again when its answer was lost.
    if (seq !== job.seq) return jobWith()
    // "signed_out" is about the session.
    if (result?.outcome !== 'ok' && result?.outcome !== 'signed_out') rules.onReportedFailure(`job-${job.seq}`)
    job.seq++
    if (chance.next() < 0.9) return jobWith()
    jobRestsUntil = time.monotonic() + chance.between(0, 7_200_000)
    return { done: true }
  }

  async function request({ url, body: text = '{}' }: ServerTransportRequest): Promise<ServerTransportResponse> {
    const { pathname } = new URL(url)
    const body = JSON.parse(text || '{}') as Body
    await sleep(time, chance.between(10, 500))
    if (server.trouble === 'is away') throw new Error('The server is away')
    const answered = (status: number, answer: unknown) => ({
      status,
      headers: {},
      text: () => (typeof answer === 'string' ? answer : JSON.stringify(answer)),
    })
    if (server.trouble === 'fails') return answered(503, {})
    if (server.trouble === 'garbles') return answered(200, '<html>')
    const seq = /\/ops\/(\d+)$/.exec(pathname)?.[1]
    const route = seq ? 'ops' : pathname.split('/').at(-1)!
    const broken = server.brokenRoute
    const fault = broken && [route, `${route} ${body.operation}`].includes(broken.route) ? broken.fault : null
    if (typeof fault === 'number') return answered(fault, {})
    if (fault === 'a web page') return answered(200, '<html>')
    if (fault === 'nothing') return answered(200, {})
    const answer = (await (seq ? takeOp(Number(seq), body) : routes[route]?.(body))) ?? {}
    if (fault === 'a lost answer') throw new Error('Connection closed')
    if (server.trouble === 'loses answers' && chance.next() < 0.3) throw new Error('Connection closed')
    return answered(200, answer)
  }
  return server
}
