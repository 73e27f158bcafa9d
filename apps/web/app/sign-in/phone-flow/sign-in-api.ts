import { iMessageLinkSchema } from '@zenqo/contracts/settings/integrations.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { z } from 'zod'
import { type CountryCode, phoneDigits, supportedCountry } from '../phone-number/phone-number.ts'
import {
  hasTextLanded,
  type NumberAnswer,
  parseNumberAnswer,
  parseSignInState,
  parseVerifyAnswer,
  type ServerAnswer,
  type SignInState,
  type VerifyAnswer,
} from './sign-in-answers.ts'

/** Where the user signs in: in the application on a Mac, or on a page of the web. */
export type SignInClient = 'mac' | 'web'

export const IMESSAGE_LINK_PATH = '/api/channels/imessage/link'

/** Sign-in by phone number. No call throws: whatever goes wrong is an answer. */
export interface SignInApi {
  startNumber(phone: string, client: SignInClient): Promise<NumberAnswer>
  /** Links a number to the account that is signed in. */
  addNumber(phone: string, client: SignInClient): Promise<NumberAnswer>
  /** Whether the user's own text to the assistant has arrived. */
  pollClaim(claimId: string): Promise<boolean>
  verify(phone: string, code: string, client: SignInClient): Promise<VerifyAnswer>
  verifyAddNumber(phone: string, code: string): Promise<VerifyAnswer>
  readState(): Promise<SignInState | 'signed_out' | null>
}

export function createSignInApi(send: typeof fetch = (...call) => fetch(...call)): SignInApi {
  const post = (path: string, body: object) => ask(send, path, body)
  const readState = async () => parseSignInState(await ask(send, 'state'))
  return {
    startNumber: async (phone, client) => parseNumberAnswer(await post('number', { phone, client })),
    addNumber: async (phone, client) => parseNumberAnswer(await post('add-number', { phone, client })),
    pollClaim: async claimId => hasTextLanded(await ask(send, `claims/${encodeURIComponent(claimId)}`)),
    verify: async (phone, code, client) => parseVerifyAnswer(await post('verify', { phone, code, client })),
    async verifyAddNumber(phone, code) {
      const answer = parseVerifyAnswer(await post('add-number/verify', { phone, code }))
      if (answer.kind === 'ok' || answer.error.code !== 'failed') return answer
      // Perhaps only the answer was lost, and the code can't be used again.
      const link = await callServer(IMESSAGE_LINK_PATH, { schema: iMessageLinkSchema }).catch(() => null)
      if (link?.state !== 'active' || phoneDigits(link.phone ?? '') !== phoneDigits(phone)) return answer
      const account = await readState()
      return account && account !== 'signed_out' ? { kind: 'ok', next: 'in', nonce: null, ...account } : answer
    },
    readState,
  }
}

/** The country that the user's connection comes from, as far as the server can tell. */
export async function fetchRegion(): Promise<CountryCode | null> {
  const { status, body } = await ask(fetch, 'region')
  return status >= 200 && status < 300
    ? supportedCountry(z.object({ region: z.string() }).safeParse(body).data?.region)
    : null
}

async function ask(send: typeof fetch, path: string, body?: object): Promise<ServerAnswer> {
  try {
    const response = await send(`/api/sign-in/${path}`, {
      cache: 'no-store',
      ...(body && {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(body),
      }),
    })
    return { status: response.status, body: await response.json().catch(() => null) }
  } catch {
    return { status: 0, body: null }
  }
}
