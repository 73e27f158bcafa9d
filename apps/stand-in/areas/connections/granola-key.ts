/*
 * Plays the check of a Granola API key, with the key itself deciding the result. The record holds
 * the resulting state and not the key, and both saving and deleting answer with the state they
 * stored.
 */
import type { GranolaKeyState } from '@zenqo/contracts/settings/integrations.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import { defineRecord } from '../../records/records.ts'
import type { AreaContext } from '../area.ts'

const NO_KEY: GranolaKeyState = { available: true, connected: false, status: null, webhook: null, notesRead: 0 }
/**
 * The base for each accepted key; a limited key overrides single fields of it.
 */
const WORKING: GranolaKeyState = { available: true, connected: true, status: 'active', webhook: 'on', notesRead: 12 }

/** Any other key that starts with "grn_" works. The key itself is not kept. */
const REFUSED_KEYS = new Map([
  ['grn_rejected', 'KEY_REJECTED'],
  ['grn_free', 'PLAN_UNSUPPORTED'],
  ['grn_down', 'GRANOLA_UNAVAILABLE'],
])
const LIMITED_KEYS = new Map([
  ['grn_expired', { status: 'auth_expired' }],
  ['grn_paused', { status: 'error' }],
  ['grn_polled', { webhook: 'off' }],
])

const granolaKey = defineRecord('connections.granola-key', NO_KEY)

export function granolaKeyRoutes({ signedIn, record }: AreaContext): Routes {
  // Keeps the record and the answer the same, so the page needs no second read.
  const save = (state: GranolaKeyState) => {
    record(granolaKey).set(state)
    return Response.json(state)
  }
  return {
    'GET /api/connections/granola/key': signedIn(() => Response.json(record(granolaKey).get())),
    'DELETE /api/connections/granola/key': signedIn(() => save(NO_KEY)),
    'POST /api/connections/granola/key': signedIn(async ({ request }) => {
      const { apiKey } = await readBody(request, z.object({ apiKey: z.string() }))
      // `code` is undefined for a key that isn't listed, which means it is accepted.
      const code = apiKey.startsWith('grn_') ? REFUSED_KEYS.get(apiKey) : 'VALIDATION'
      // Thrown before `save`, so a refused key leaves an earlier connection as it was.
      if (code) throw new HttpError(422, { code })
      // `grn_polled` gives an active connection with its webhook off, while an unlisted key
      // spreads undefined and changes nothing.
      return save({ ...WORKING, ...LIMITED_KEYS.get(apiKey) })
    }),
  }
}
