import { isUuid } from '@zenqo/contracts/fields.ts'
import { type AcquisitionDescriptor, relatedAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useQueryAcquisitions } from '@zenqo/hooks/live-read/use-query-acquisitions.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { contactDisplay } from '@zenqo/local-db/display/contact.ts'
import { mailboxMessageDisplay } from '@zenqo/local-db/display/mail.ts'
import { contactNoteDisplay } from '@zenqo/local-db/display/note.ts'
import { linkedinChangeDisplay } from '@zenqo/local-db/display/person-events.ts'
import { contactGroupsDisplay } from '../../groups/contact-groups.ts'
import { useContactMailboxSearch } from '../../mailbox/use-contact-mailbox-search.ts'
import type { KnownHeader } from '../../rail/views.ts'
import { useContactContextData } from '../contact-context-data.tsx'
import { toContactRailContact } from '../contact-identity.ts'
import type { PreparedContactRow } from '../context/prepared-contacts.ts'
import { contactRailCoverageReady, groupSlices, slicesOfContact } from '../context/rail-coverage.ts'
import { buildContactRailSignals } from './rail-signals.ts'

const MAIL_SEARCH_LIMIT = 20

export type ContactRailData = ReturnType<typeof useContactRailData>

/** A person's rail, taken from the shared batch. The hook itself only says what the batch and the mirror need. */
export function useContactRailData(contactId: string | null, knownHeader?: KnownHeader) {
  const id = isUuid(contactId) ? contactId.toLowerCase() : null
  const batch = useContactContextData()
  const search = useContactMailboxSearch(id, MAIL_SEARCH_LIMIT)
  const mailbox = search.data?.ids
  const { register } = batch
  // The interest outlasts hiding, so that going back to a retained rail finds its rows.
  useLifetimeEffect(
    () => (id ? register({ contacts: [id], mailbox: mailbox ?? [], visible: false }) : undefined),
    [id, mailbox, register],
  )

  const profile = id ? batch.profiles.get(id) : undefined
  const row = id ? batch.rows.get(id) : undefined
  const contact = profile?.contact ? toContactRailContact(contactDisplay(profile.contact)) : null
  const groups = contactGroupsDisplay(row?.groups ?? []).sort((a, b) => a.name.localeCompare(b.name))

  const company = useQueryAcquisitions(
    relatedAcquisitions('user_companies', 'global_company_id', [contact?.currentCompanyGid]),
  )
  const touches = useQueryAcquisitions(slicesOfContact('contact_touches', id))
  const memberships = useSection(groupSlices(id, row), row, groups.length)
  const linkedin = useSection(slicesOfContact('linkedin_profile_changes', id), row, row?.linkedin.length)
  const notes = useSection(slicesOfContact('contact_notes', id), row, row?.notes.length)
  const contactLoading = id !== null && !batch.profileError && !contact && (!profile || batch.isAcquiring)

  const retrying =
    (...steps: (() => unknown)[]) =>
    async () => {
      for (const step of steps) await step()
      await batch.refetch()
    }
  return {
    contact,
    knownHeader: !profile && knownHeader?.id === id ? knownHeader : null,
    groups,
    signals: contact && row ? signalsOf(row, contact) : [],
    /** None has arrived, and the server hasn't said that there is none. */
    isMailMissing: !row?.mailbox.length && mailbox?.length !== 0,
    createSyncStatus: row?.create_status ?? null,
    contactLoading,
    signalsLoading: contactLoading || (!batch.error && (linkedin.isPending || notes.isPending)),
    groupsLoading: !batch.error && memberships.isPending,
    contactError: batch.profileError ?? company.error,
    groupsError: batch.error ?? memberships.error,
    mailboxError: batch.error ?? search.error ?? touches.error ?? linkedin.error ?? notes.error,
    retryContact: retrying(company.retry),
    retryGroups: retrying(memberships.retry),
    retryMailbox: retrying(linkedin.retry, notes.retry, touches.retry, search.refetch),
  }
}

/** An empty section is pending until the saved coverage proves that all its pages were fetched. */
function useSection(slices: readonly AcquisitionDescriptor[], row: PreparedContactRow | undefined, count = 0) {
  const { error, retry } = useQueryAcquisitions(slices)
  const isKnown = row !== undefined && (count > 0 || contactRailCoverageReady(slices, row.coverage))
  return { error, retry, isPending: slices.length > 0 && !error && !isKnown }
}

const signalsOf = (row: PreparedContactRow, contact: { firstName: string | null }) =>
  buildContactRailSignals(
    row.linkedin.flatMap(change => linkedinChangeDisplay(change) ?? []),
    row.mailbox.flatMap(message => mailboxMessageDisplay(message) ?? []),
    row.notes.flatMap(note => contactNoteDisplay(note) ?? []),
    contact,
  )
