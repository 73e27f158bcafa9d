/*
 * Keeps the vault's on/off flag and its sites as records, and lets a site sign out in two steps.
 * The request only marks the site `signing_out` and puts its origin on a schedule; when that entry
 * runs, the record is deleted and the site drops out of the index. While the flag is off, the
 * index leaves the sites out altogether.
 */
import { vaultSignOutSchema } from '@zenqo/contracts/settings/vault.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError, noContent } from '../../http/responses.ts'
import { defineRecord } from '../../records/records.ts'
import { openSchedule } from '../../records/schedule.ts'
import { defineArea } from '../area.ts'
import { vaultSites } from './sites.ts'

const SIGN_OUT_MS = 5000

const vaultEnabled = defineRecord('vault.enabled', true)

export default defineArea(context => {
  const { signedIn, records, record, time } = context
  const sites = records(vaultSites)
  const signOuts = openSchedule<null>(context, 'vault.sign-outs', async (_, origin) => void sites.delete(origin))
  return {
    'GET /api/vault/index': signedIn(() =>
      Response.json(record(vaultEnabled).get() ? { enabled: true, sites: sites.values() } : { enabled: false }),
    ),
    'POST /api/vault/sites/sign-out': signedIn(async ({ request }) => {
      const { origin } = await readBody(request, vaultSignOutSchema)
      const site = sites.get(origin)
      if (!site) throw new HttpError(404)
      sites.set(origin, { ...site, state: 'signing_out' })
      // The entry falls due 5000 ms from the context's own clock; until it runs, the index still
      // lists the site as `signing_out`.
      signOuts.set(origin, time.now() + SIGN_OUT_MS, null)
      return noContent()
    }),
    /** Whether the user has a vault. The page asks once, so reload it afterwards. */
    'PUT /stand-in/vault': async ({ request }) => {
      record(vaultEnabled).set(await readBody(request, z.boolean()))
      return noContent()
    },
  }
})
