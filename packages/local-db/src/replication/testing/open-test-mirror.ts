import { live } from '../../engine/live/live-extension.ts'
import { openTestEngine } from '../../engine/testing/open-test-engine.ts'
import { createTestMirror } from './create-test-mirror.ts'

/** A new, empty mirror in memory. For tests in Node. */
export const openTestMirror = async (options?: Parameters<typeof createTestMirror>[1]) =>
  createTestMirror(await openTestEngine({ extensions: { live } }), options)

export type TestMirror = Awaited<ReturnType<typeof openTestMirror>>
