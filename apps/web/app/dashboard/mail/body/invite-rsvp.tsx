import { INVITE_RESPONSES, type InviteResponse } from '@zenqo/contracts/mail/effects.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { errorField, isRefusal, ServerError } from '@zenqo/hooks/server/server-error.ts'
import { isRecord } from '@zenqo/contracts/json.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useRef, useState } from 'react'
import { toast } from 'sonner'

const OPTIONS: Record<InviteResponse, { label: string; done: string }> = {
  yes: { label: 'Yes', done: 'Going' },
  maybe: { label: 'Maybe', done: 'Maybe' },
  no: { label: 'No', done: 'Not going' },
}
const COPY = {
  heading: 'RSVP',
  sent: ' — response sent',
  failed: 'Couldn’t send your response.',
  retry: 'Try again',
  close: 'Close',
}

/** What the user answered last to each invitation, also in another panel of this window. */
const lastResponses = new Map<string, InviteResponse>()
/** Those that the server has accepted. Nothing else tells whether an invitation was answered. */
const accepted = new Map<string, InviteResponse>()
/** The notice that the answer to a mail's invitation failed. */
const failureToast = (messageId: string) => `invite-answer-${messageId}`

async function respond(messageId: string, response: InviteResponse): Promise<void> {
  lastResponses.set(messageId, response)
  // Its "Try again" would replace this answer by the former one.
  toast.dismiss(failureToast(messageId))
  const post = () => callServer('/api/effects/mail.respondInvite', { body: { payload: { messageId, response } } })
  // The organiser may have a response whose confirmation was lost, and takes the same one twice.
  const body = await post().catch(error => {
    if (isRefusal(error) || lastResponses.get(messageId) !== response) throw error
    return post()
  })
  if (isRecord(body) && body['ok'] === false) throw new ServerError('refused', { body })
}

/** Responds to the invitation in a mail. The answer can be changed at any time. */
export function InviteRsvp({ messageId, subject }: { messageId: string; subject?: string | null | undefined }) {
  const [chosen, setChosen] = useState(accepted.get(messageId))
  const [pending, setPending] = useState<InviteResponse | null>(null)
  const [error, setError] = useState<string | null>(null)
  const row = useRef<HTMLDivElement>(null)

  async function send(response: InviteResponse) {
    setPending(response)
    setError(null)
    await respond(messageId, response).then(
      () => {
        accepted.set(messageId, response)
        setChosen(response)
      },
      (cause: unknown) => {
        if (lastResponses.get(messageId) !== response) return
        const reason = errorField(cause, 'message')
        setError(reason || COPY.failed)
        // The user may have left the mail at once.
        if (!row.current) {
          toast.error(COPY.failed, {
            id: failureToast(messageId),
            description: [subject, reason].filter(Boolean).join(': '),
            duration: Infinity,
            action: { label: COPY.retry, onClick: () => void send(response) },
            cancel: { label: COPY.close, onClick() {} },
          })
        }
        if (isRefusal(cause)) return
        accepted.delete(messageId)
        setChosen(undefined)
      },
    )
    setPending(null)
  }

  return (
    <div
      ref={row}
      role="group"
      aria-label={COPY.heading}
      className="mb-4 flex flex-wrap items-center gap-2 rounded-lg border border-hairline-strong py-2.5 pr-4 pl-4"
    >
      <span className="type-eyebrow mr-2 text-ink-3">{COPY.heading}</span>
      {INVITE_RESPONSES.map(response => (
        <Button
          key={response}
          variant={response === chosen ? 'primary' : 'secondary'}
          size="sm"
          aria-pressed={response === chosen}
          disabled={pending !== null}
          onClick={() => void send(response)}
          className={cn('min-w-16', response === chosen && 'disabled:opacity-100')}
        >
          {response === pending ? '…' : OPTIONS[response].label}
        </Button>
      ))}
      {error ? (
        <p role="alert" className="type-secondary ml-auto text-danger">
          {error}
        </p>
      ) : (
        <p role="status" className="type-secondary ml-auto text-ink-3">
          {chosen && OPTIONS[chosen].done + COPY.sent}
        </p>
      )}
    </div>
  )
}
