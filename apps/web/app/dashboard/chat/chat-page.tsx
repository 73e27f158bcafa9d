import { redirect } from '../navigation/route-control.ts'
import { useSearchParams } from '../navigation/router.ts'
import { legacyChatRedirectHref } from '../navigation/conversation-address.ts'

/** Conversations are on the home screen now. */
export default function ChatPage(): never {
  redirect(legacyChatRedirectHref(useSearchParams()))
}
