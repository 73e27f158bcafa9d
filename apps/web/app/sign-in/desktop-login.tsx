import { useState } from 'react'
import { SignInLayer } from './layer/sign-in-layer.tsx'
import { entryMessage, message } from './phone-flow/messages.ts'

/** The sign-in of a window that nobody is signed in to. `hasFailed`: after one that could not be completed. */
export default function DesktopLogin({ hasFailed }: { hasFailed: boolean }) {
  const [firstMessage] = useState(() =>
    hasFailed ? message('provider') : entryMessage(new URLSearchParams(location.search)),
  )
  return <SignInLayer open firstMessage={firstMessage} />
}
