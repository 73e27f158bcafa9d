/*
 * Starts the server several times on one temporary folder and compares what each start finds
 * there. Changes must survive a stop and a start, and a changed schema stamp must bring back the
 * sample without the old records.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startProductServer } from './product-server.ts'
import { defineRecords } from './records/records.ts'

const things = defineRecords<string>('test.things')

test('rows and records outlast a restart, until the tables change', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zenqo-saved-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const errors = vi.spyOn(console, 'error')
  // The query takes one task at most, so the count is 0 after the delete and 1 with a new sample.
  async function restartAndRead() {
    const { database, context, stop } = await startProductServer({ folder })
    const { rows } = await database.read(reader => reader.query('SELECT FROM tasks LIMIT 1'))
    await stop()
    return { tasks: rows.length, things: context.records(things).values() }
  }

  const first = await startProductServer({ folder })
  await first.database.write(transaction => transaction.query('DELETE FROM tasks'))
  const records = first.context.records(things)
  for (const key of ['b', 'gone', 'a']) records.set(key, key)
  records.delete('gone')
  // Setting b again keeps its place before a. The NUL checks that a value survives which Postgres
  // text cannot hold unless it is escaped, as JSON does.
  records.set('b', 'changed \0')
  await first.stop()
  expect(await restartAndRead()).toEqual({ tasks: 0, things: ['changed \0', 'a'] })

  const stamp = join(folder, 'stamp.json')
  writeFileSync(stamp, readFileSync(stamp, 'utf8').replace('"schema":"', '"schema":"older'))
  expect(await restartAndRead()).toEqual({ tasks: 1, things: [] })
  expect(log).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('no longer fits'))
  // Two areas that claim one route are reported there.
  expect(errors).not.toHaveBeenCalled()
}, 120_000)
