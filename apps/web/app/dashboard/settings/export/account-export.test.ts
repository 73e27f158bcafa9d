import type { AccountExportResult } from '@zenqo/contracts/desktop/account-export.ts'
import { expect, test } from 'vitest'
import { createFakeServer } from '../testing/fake-server.ts'
import { createAccountExport } from './account-export.ts'

test("a cancelled export's late result doesn't end the next one, which unmounting cancels", async () => {
  const runs: { signal: AbortSignal; finish(result: AccountExportResult): void }[] = []
  const { context, unmount } = createFakeServer()
  const exporter = createAccountExport(context, (_, signal) => new Promise(finish => runs.push({ signal, finish })))

  const first = exporter.request()
  exporter.cancel()
  void exporter.request()
  void exporter.request()
  runs[0]!.finish({ kind: 'saved', filename: 'old.jsonl', totalRecords: 1 })
  await first
  expect(exporter.getState().status).toEqual({ kind: 'preparing' })
  expect(runs.map(run => run.signal.aborted)).toEqual([true, false])
  unmount()
  expect(runs[1]!.signal.aborted).toBe(true)
})
