/*
 * Checks the caption for each import state against one shared progress record. For `ready` the
 * function returns null, which the optional chain turns into the expected undefined.
 */
import { expect, test } from 'vitest'
import { describeLinkedInImport } from './linkedin-import.ts'

const progress = { total: 12_345, readable: 900, read: 0, resumeOn: null }
test.each([
  [{ ...progress, state: 'importing' }, '12,345 connections so far'],
  [{ ...progress, state: 'reading' }, '0 of 900 profiles'],
  [{ ...progress, state: 'paused' }, 'Paused'],
  [{ ...progress, state: 'paused', resumeOn: 'mac_daemon' }, 'Paused · open the Mac app'],
  [{ ...progress, state: 'ready' }, undefined],
] as const)('the import says %j', (sync, caption) => expect(describeLinkedInImport(sync)?.caption).toBe(caption))
