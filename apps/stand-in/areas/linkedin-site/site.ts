import { z } from 'zod'
import type { Call } from '../../http/routes.ts'
import { defineRecord } from '../../records/records.ts'
import type { Member, Network } from './network.ts'

/** How the site treats the user. */
export type Mood = z.infer<typeof Mood>
export const Mood = z.enum([
  'normal',
  /** The API answers 401, until the user signs in again. */
  'expired',
  /** Every request is redirected to the sign-in wall, until the user signs in again. */
  'sign-in-wall',
  /** Every request is redirected to the security check, until the user passes it. */
  'checkpoint',
  /** The API answers 403 with a bot check, until the user passes the security check. */
  'challenge',
  /** 429. */
  'rate-limited',
  /** 999. */
  'denied',
  /** The search and the location lookup answer 410. */
  'gone',
  /** A search shows three people and an offer. */
  'paywall',
  /** No data request is ever answered. */
  'hanging',
  /** The same cookies belong to somebody else. */
  'another-member',
])
export const siteMood = defineRecord<Mood>('linkedin-site.mood', 'normal')

/** A request for data that got past the session check and the mood. */
export interface Visit extends Call {
  network: Network
  /** Who is signed in. */
  viewer: Member
  mood: Mood
  now: number
}
export type VisitRoutes = Record<string, (visit: Visit) => Response | Promise<Response>>

export const redirect = (location: string, headers: [string, string][] = []) =>
  new Response(null, { status: 303, headers: [['location', location], ...headers] })

export const html = (page: string, status = 200) =>
  new Response(`<!doctype html>${page}`, {
    status,
    headers: { 'content-type': 'text/html; charset=utf-8' },
  })

/** The API's form: the requested root, and a flat list of the entities that it refers to. */
export const normalized = (data: object, included: object[] = []) =>
  Response.json({ data, included }, { headers: { 'content-type': 'application/vnd.linkedin.normalized+json+2.1' } })

export const apiError = (status: number) => Response.json({ status }, { status })
