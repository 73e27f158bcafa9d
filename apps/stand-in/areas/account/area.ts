import { DeviceTokenMintRequest } from '@zenqo/contracts/devices/device-token.ts'
import { tableContracts } from '@zenqo/local-db/schema/table-contracts.ts'
import { z } from 'zod'
import type { ServerDatabase } from '../../database/server-database.ts'
import { readBody } from '../../http/read-body.ts'
import { noContent } from '../../http/responses.ts'
import type { TableRows } from '../../sample/table-rows.ts'
import { defineArea } from '../area.ts'
import { exportLines } from './export-lines.ts'

/** The account's devices and its export. */
export default defineArea(({ owner, database, devices, signedIn }) => ({
  'POST /api/auth/device-token': signedIn(async ({ request }) =>
    Response.json(devices.mint((await readBody(request, DeviceTokenMintRequest)).deviceId)),
  ),
  'GET /api/account/export': signedIn(
    async () => {
      const lines = exportLines(owner, await readMirroredTables(database))
      // Every line ends in a line break, the last one too, as newline-delimited JSON is read line
      // by line.
      return new Response(lines.map(line => `${JSON.stringify(line)}\n`).join(''), {
        headers: { 'content-type': 'application/x-ndjson' },
      })
    },
    { requiresScope: true, onOtherScope: () => new Response(null, { status: 403 }) },
  ),
  'GET /stand-in/devices': () => Response.json(devices.list()),
  /** A credential for a new device, without a sign-in. */
  'POST /stand-in/devices': () => Response.json(devices.mint()),
  /** "token" refuses the device's tokens so far with 403, "device" later ones too; null ends that. */
  'PUT /stand-in/devices/:id/refusal': async ({ request, parameters: { id = '' } }) => {
    devices.refuse(id, await readBody(request, z.enum(['token', 'device']).nullable()))
    return noContent()
  },
}))

const readMirroredTables = (database: ServerDatabase) =>
  database.read(async reader => {
    const tables: TableRows[] = []
    for (const table of Object.keys(tableContracts)) {
      // The database turns the whole row into one JSON value, so no columns are listed here. A
      // table name can't be a query parameter; it comes from the keys of `tableContracts`.
      const { rows } = await reader.query<{ row: object }>(`SELECT to_json(found) AS row FROM ${table} AS found`)
      tables.push({ table, rows: rows.map(({ row }) => row) })
    }
    return tables
  })
