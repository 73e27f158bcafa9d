import { join } from 'node:path'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { ToolListChangedNotificationSchema } from '@modelcontextprotocol/sdk/types.js'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startStandIn } from '../tools/application.mjs'
import { createFolder } from './folder.ts'
import { openForTest, signIn } from './open.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

const SHIM = join(import.meta.dirname, '../tools/mcp-stdio.mjs')
const poll = <Value>(read: () => Value) => expect.poll(read, { timeout: TIMEOUT_MS, interval: 250 })

test('an MCP client uses the tools through the shim, across a restart and until a sign-out', LONG, async () => {
  const standIn = await startStandIn()
  onTestFinished(async () => void (await standIn.stop()))
  const options = { server: standIn.origin, userDataDirectory: createFolder() }
  const first = await openForTest(options)
  await signIn(first.page)
  await first.page.getByRole('link', { name: 'Home', exact: true }).waitFor()

  const client = new Client({ name: 'test', version: '1' })
  const onToolsChanged = vi.fn()
  client.setNotificationHandler(ToolListChangedNotificationSchema, onToolsChanged)
  const args = [SHIM, `--user-data-dir=${options.userDataDirectory}`]
  await client.connect(new StdioClientTransport({ command: process.execPath, args }))
  onTestFinished(() => client.close())
  const countTools = () => client.listTools().then(({ tools }) => tools.length, String)

  expect(await countTools()).toBe(33)
  expect((await client.listPrompts()).prompts).toHaveLength(4)
  expect(await client.getPrompt({ name: 'who_fits_this_need', arguments: { need: 'a designer' } })).toMatchObject({
    messages: [{ content: { text: expect.stringContaining('a designer') } }],
  })
  // The client checks each result against the tool's output schema.
  for (const [name, input] of [
    ['who_do_i_know', { query: 'engineer', limit: 2 }],
    ['whos_drifting', { limit: 2 }],
  ] as const) {
    expect(await client.callTool({ name, arguments: input })).toMatchObject({
      structuredContent: { facts: { length: 2 }, page: { hasMore: true } },
    })
  }

  await first.stop()
  await poll(countTools).toContain('The Zenqo desktop app is not running')
  const { page } = await openForTest(options)
  await poll(countTools).toBe(33)

  await page.getByRole('button', { name: /^Account/ }).click()
  onToolsChanged.mockClear()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await poll(countTools).toContain('Sign in to zenqo on this Mac.')
  await poll(() => onToolsChanged).toHaveBeenCalled()
})
