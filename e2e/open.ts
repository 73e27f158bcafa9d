import type { Page } from 'playwright-core'
import { beforeAll, onTestFinished } from 'vitest'
import { openApplication } from '../tools/open-application.mjs'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

export type Application = Awaited<ReturnType<typeof openApplication>>
type Options = Parameters<typeof openApplication>[0]

async function open(options?: Options): Promise<Application> {
  const application = await openApplication(options)
  application.page.context().setDefaultTimeout(TIMEOUT_MS)
  return application
}

/** Opens one application for all tests of a file. `begin` brings it to where they start. */
export function openForFile(begin: (application: Application) => Promise<unknown>) {
  beforeAll(async () => {
    const application = await open()
    await begin(application)
    return async () => void (await application.stop())
  }, LONG.timeout)
}

/** Opens an application that closes when the test is over. */
export async function openForTest(options?: Options): Promise<Application> {
  const application = await open(options)
  onTestFinished(async () => void (await application.stop()))
  return application
}

export const signIn = (page: Page) => page.getByRole('button', { name: 'Continue with Google' }).click()
