import { toast } from 'sonner'

/** The click on a toast's action closes it after 200 ms, and with it whatever the same id shows by then. */
const TOAST_CLOSED_MS = 300

/** One toast for each file: a second failure replaces the first. */
export function reportUnopenedFile({ id, name }: { id: string; name: string }, retry: () => void): void {
  const onClick = () => void setTimeout(retry, TOAST_CLOSED_MS)
  toast.error(`Couldn’t open ${name}.`, { id: `open-file:${id}`, action: { label: 'Try again', onClick } })
}
