/*
 * Shows an alert when creating a contact has failed, and for any other state a quieter note that
 * it is saved locally and waiting.
 */
import type { ContactCreateStatus } from './context/prepared-contacts.ts'

const STRIP = 'type-caption shrink-0 px-5 py-2'

export const ContactCreateStatusNotice = ({ status }: { status: ContactCreateStatus }) =>
  status.state === 'failed' ? (
    <p role="alert" className={`${STRIP} bg-danger-tint text-danger`}>
      Couldn’t sync this contact
    </p>
  ) : (
    <p role="status" className={`${STRIP} bg-warning-tint text-warning`}>
      Saved locally · Waiting to sync
    </p>
  )
