/*
 * Plays the extension's side of the page handshake: marks go onto the root element's dataset, and
 * messages travel as CustomEvents on window. Replies are sent while the request is still being
 * dispatched. Marks and listeners go when the running test finishes, so installExtension has to be
 * called inside a test.
 */
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { handshake, type ProvisionRequestDetail } from '@zenqo/contracts/extension-handshake.ts'
import { onTestFinished } from 'vitest'

/**
 * Serial 7 becomes 42 times g followed by 7, so the grant is 43 characters long.
 */
export const sampleGrant = (serial: number, expiresAt: number) => ({
  protocolVersion: 4,
  grant: String(serial).padStart(43, 'g'),
  apiBaseUrl: API_ORIGIN,
  expiresAt: new Date(expiresAt).toISOString(),
})

/** Plays the browser extension in this page until the test ends. */
export function installExtension(
  marks: Record<string, string> = { zenqoExtension: 'installed', zenqoExtensionVersion: '5' },
) {
  const { dataset } = document.documentElement
  const controller = new AbortController()
  Object.assign(dataset, marks)
  onTestFinished(() => {
    controller.abort()
    for (const key of Object.keys(dataset)) if (key.startsWith('zenqoExtension')) delete dataset[key]
  })
  const send = (name: string, detail: object) => window.dispatchEvent(new CustomEvent(name, { detail }))
  const on = <Detail>(name: string, listener: (detail: Detail) => void) =>
    window.addEventListener(name, event => listener((event as CustomEvent<Detail>).detail), {
      signal: controller.signal,
    })

  /** Answers each grant with the next acknowledgement; null stays silent. Returns the grants received. */
  function acknowledge(...answers: (object | null)[]) {
    const received: ProvisionRequestDetail[] = []
    on<ProvisionRequestDetail>(handshake.EVENT_AUTH_PROVISION, detail => {
      // push returns the new length, so the first grant takes answers[0]. A grant beyond the list
      // finds undefined and, as with null, gets no reply.
      const answer = answers[received.push(detail) - 1]
      // The answer is spread last, so one with its own requestId replaces the real one.
      if (answer) send(handshake.EVENT_AUTH_PROVISION_ACK, { requestId: detail.requestId, ...answer })
    })
    return received
  }
  return { send, on, acknowledge }
}
