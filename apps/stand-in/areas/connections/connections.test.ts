/*
 * Runs connection flows through the HTTP routes of a test server and checks the outcome mostly
 * through the settings payload, parsed with the contract's schema. Consent takes two steps, as in
 * the application: a device asks for a ticket, then the page's form is posted to the address that
 * came back.
 */
import { settingsConnectionsSchema } from '@zenqo/contracts/settings/connections.ts'
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()
/**
 * Parsing makes a payload that breaks the contract fail the test before its own expectations run.
 */
const connections = async () =>
  settingsConnectionsSchema.parse(await (await server.asUser('GET /api/settings/connections')).json())

/** Returns a function that submits the consent page's form. */
async function openConsent(request: object) {
  // The ticket is fetched once, out here, so calling the returned function twice submits the same
  // ticket twice.
  const { authorizeUrl } = await (await server.asDevice('POST /api/oauth/native/ticket', request)).json()
  // The path and query are replayed against the test server's origin, because `authorizeUrl` names
  // the API's public origin.
  const { pathname, search } = new URL(authorizeUrl)
  return (form: Record<string, string>) =>
    fetch(server.origin + pathname + search, { method: 'POST', body: new URLSearchParams(form) })
}

test('removing the default mailbox deletes its mail and events and moves the default; a ticket restores it once', async () => {
  const { work, personal } = server.context.owner
  // Reads the tables directly, since the settings payload doesn't show messages or events.
  const rowsOf = (id: string) =>
    server.query(
      'SELECT id FROM mailbox_messages WHERE connection_id = $1 UNION SELECT id FROM calendar_events WHERE connection_id = $1',
      [id],
    )
  // Without this check, the empty result after the disconnect could pass on a mailbox that never
  // had rows.
  expect(await rowsOf(work.id)).not.toEqual([])
  await server.asUser('POST /api/connections/disconnect', { connectionId: work.id })
  expect(await rowsOf(work.id)).toEqual([])
  expect(await rowsOf(personal.id)).not.toEqual([])
  expect((await connections()).mail).toMatchObject([{ email: personal.email, isDefault: true }])

  // The work address matches the deactivated row, so the mailbox returns under its old id. It
  // isn't the default again, because the personal one took that over.
  const submit = await openConsent({ provider: 'google' })
  expect(await (await submit({ outcome: 'allow', email: work.email })).text()).toContain(
    'provider=google&amp;success=1',
  )
  expect((await connections()).mail).toContainEqual(
    expect.objectContaining({ connectionId: work.id, phase: 'syncing', isDefault: false }),
  )
  // The first submission spent the ticket, so a different address doesn't help.
  expect((await submit({ outcome: 'allow', email: 'other@postbox.example' })).status).toBe(410)
})

test('an MCP server counts as connected only after the user allows it', async () => {
  const serverUrl = 'https://cranes.example/mcp'
  const register = async () => (await server.asUser('POST /api/connections/mcp', { serverUrl })).json()
  const isListed = async () => (await connections()).apps.some(app => app.serverUrl === serverUrl)
  const { connectionId } = await register()
  // Cancelling spends this ticket but leaves the registration, so a second ticket can be asked for
  // with the same `connectionId`.
  await (
    await openConsent({ provider: 'mcp', connectionId })
  )({ outcome: 'access_denied' })
  expect(await isListed()).toBe(false)
  await (
    await openConsent({ provider: 'mcp', connectionId })
  )({ outcome: 'allow' })
  expect(await isListed()).toBe(true)
  expect(await register()).toEqual({ code: 'MCP_ALREADY_CONNECTED' })
})

test("a device's LinkedIn sign-in doesn't undo a revocation", async () => {
  await server.asUser('POST /api/connections/linkedin/revoke')
  // The sign-in itself isn't refused; it just adds no source while access is off.
  await server.asDevice('POST /api/capture/signin', {})
  expect((await connections()).linkedin).toMatchObject({ accessAllowed: false, limbs: [] })
})
