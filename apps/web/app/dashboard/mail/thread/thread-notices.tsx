import { Button } from '@zenqo/ui/buttons/button.tsx'
import type { ShownThread } from './use-shown-thread.ts'

const COPY = {
  failed: 'Could not load this saved conversation.',
  loading: 'Loading saved conversation…',
  stale: 'Could not refresh this conversation. Saved messages are shown.',
  retry: 'Retry',
}

const Retry = ({ thread }: { thread: ShownThread }) => (
  <Button variant="secondary" size="sm" onClick={() => void thread.refetch()}>
    {COPY.retry}
  </Button>
)

/** Stands in place of the messages when there is none to show. */
export function ThreadUnavailable({ thread }: { thread: ShownThread }) {
  const line = thread.isLoading ? COPY.loading : thread.unavailableLine
  return (
    <div
      role={thread.error ? 'alert' : 'status'}
      className="type-body flex flex-1 flex-col items-center justify-center gap-3 px-10 pb-13 text-center text-ink-3"
    >
      <p>{thread.error ? COPY.failed : line}</p>
      {thread.error && <Retry thread={thread} />}
    </div>
  )
}

export const ThreadStale = ({ thread }: { thread: ShownThread }) => (
  <div
    role="status"
    className="type-secondary flex items-center justify-center gap-3 border-b border-hairline px-6 py-2 text-ink-3"
  >
    {COPY.stale}
    <Retry thread={thread} />
  </div>
)
