import { callServer } from '@zenqo/hooks/server/call-server.ts'
import type { FeedbackLogEntry, FeedbackRequest } from '@zenqo/local-db/outbox/feedback/feedback-request.ts'
import type { FeedbackDraft } from '@zenqo/local-db/outbox/feedback/feedback-row.ts'
import { z } from 'zod'

/** The commit that the page was built from, where the build knows it. */
declare const __ZENQO_SHELL_BUILD_ID__: unknown

const SHELL_POINTER_PATH = '/_shell/current.json'
const POINTER_TIMEOUT_MS = 1500
const pointerSchema = z.object({ buildId: z.string().regex(/^[0-9a-f]{40}$/) })

async function deployedFeedbackBuild(): Promise<string | undefined> {
  if (typeof __ZENQO_SHELL_BUILD_ID__ === 'string') return __ZENQO_SHELL_BUILD_ID__
  const pointer = await callServer(SHELL_POINTER_PATH, { schema: pointerSchema, timeoutMs: POINTER_TIMEOUT_MS }).catch(
    () => null,
  )
  return pointer?.buildId
}

function platformOf(hostPlatform: string | undefined) {
  if (!globalThis.zenqoDesktop) return 'web'
  if (hostPlatform === 'darwin') return 'macos'
  return hostPlatform === 'win32' ? 'windows' : 'linux'
}

export async function buildRequest(
  { attachDiagnostics, ...content }: FeedbackDraft,
  logs: FeedbackLogEntry[],
): Promise<FeedbackRequest> {
  const appInfo = await globalThis.zenqoDesktop?.getAppInfo().catch(() => null)
  const platform = platformOf(appInfo?.platform)
  const request = { requestId: crypto.randomUUID(), platform, ...content } as const
  if (!attachDiagnostics) return request
  const build = await deployedFeedbackBuild()
  return {
    ...request,
    diagnostics: { platform, version: appInfo?.appVersion, build, locale: navigator.language, logs },
  }
}
