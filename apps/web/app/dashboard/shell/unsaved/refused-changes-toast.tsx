import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useEffect } from 'react'
import { toast } from 'sonner'
import { describeRefusals, markRefusalsSeen, unseenRefusalsSql } from './refused-changes.ts'

const TOAST_ID = 'refused-changes'

/** One toast for all that the user had typed and the server refused. It stays until it is closed, in whatever window. */
export function RefusedChangesToast() {
  const { db } = useLocalDb()
  const { data: changes } = useRows(unseenRefusalsSql)
  useEffect(() => {
    const refusals = describeRefusals(changes)
    if (!refusals || !db) toast.dismiss(TOAST_ID)
    else show(refusals, () => void markRefusalsSeen(db, changes).catch(error => console.warn('Not marked seen', error)))
  }, [changes, db])
  return null
}

type Refusals = NonNullable<ReturnType<typeof describeRefusals>>

function show(refusals: Refusals, onClose: () => void, copyLabel = 'Copy text') {
  const copy = () =>
    navigator.clipboard.writeText(refusals.text).then(
      () => show(refusals, onClose, 'Copied'),
      error => console.warn('Could not write to the clipboard', error),
    )
  toast.error(refusals.title, {
    id: TOAST_ID,
    duration: Infinity,
    description: refusals.lines.map((line, index) => <p key={index}>{line}</p>),
    action: {
      label: copyLabel,
      onClick(event) {
        // It would close the toast.
        event.preventDefault()
        void copy()
      },
    },
    cancel: { label: 'Close', onClick: onClose },
    onDismiss: onClose,
    // The buttons stand below the text.
    classNames: { toast: 'flex-wrap justify-end', content: 'basis-5/6 wrap-anywhere' },
  })
}
