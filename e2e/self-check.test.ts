/*
 * Starts the packaged application in its smoke mode and lets it judge itself; the test only
 * compares the exit code and what was printed.
 */
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { startApplication } from '../tools/application.mjs'
import { createFolder } from './folder.ts'

test('the package proves by itself that its page paints and survives a reload', async () => {
  const folder = createFolder()
  const { child, ended } = await startApplication({
    server: 'http://127.0.0.1:9',
    links: [],
    isPackaged: true,
    isSilent: true,
    environment: {
      ZENQO_PACKAGED_MAIN_SMOKE: '1',
      ZENQO_PACKAGED_MAIN_SMOKE_USER_DATA: folder,
      ZENQO_PACKAGED_RELOAD_SMOKE: '1',
    },
  })
  // Both streams are read while the process runs, so that a full pipe can't keep it from ending.
  const [printed, complaints, code] = await Promise.all([text(child.stdout!), text(child.stderr!), ended])
  expect({ code, complaints }).toEqual({ code: 0, complaints: '' })
  expect(printed).toContain('ZENQO_PACKAGED_WHATSAPP_RUNTIME_READY\n')
  expect(printed).toMatch(/ZENQO_PACKAGED_FORCE_RELOAD_READY\nZENQO_PACKAGED_MAIN_READY\n$/)
})
