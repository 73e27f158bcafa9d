import { type AcquisitionDescriptor, relatedAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { contactNoteDisplay } from '@zenqo/local-db/display/note.ts'
import { contactTouchDisplay, linkedinChangeDisplay } from '@zenqo/local-db/display/person-events.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import {
  companyNotesSql,
  contactLinkedinSql,
  contactNotesSql,
  contactTouchesSql,
  type SubjectQuery,
  taggedNotesSql,
} from './subject-queries.ts'

const MAX_ROWS = 500

/** Makes a hook for one subject's newest records. `complete`: nothing more is on its way, and nothing failed. */
const subjectHook = <Item>(
  query: SubjectQuery,
  display: (row: Row) => Item | null,
  slicesOf: (subjectId: string) => AcquisitionDescriptor[],
) =>
  function useSubjectRows(subjectId: string | null, limit: number) {
    const read = useRows(
      scope => (subjectId ? query(scope, subjectId, Math.min(MAX_ROWS, Math.max(1, limit))) : null),
      {
        acquisitions: subjectId ? slicesOf(subjectId) : [],
        transform: rows => rows.map(display).filter(item => item !== null),
      },
    )
    return { ...read, complete: !read.isLoading && !read.isAcquiring && !read.error }
  }

const related = (table: string, column: string) => (id: string) => relatedAcquisitions(table, column, [id])
const tagging = (value: string): AcquisitionDescriptor[] =>
  ['contact_notes', 'company_notes'].map(table => ({
    table,
    acquisition: { kind: 'lookup', field: 'tagged_id', value },
  }))

export const useContactNotes = subjectHook(contactNotesSql, contactNoteDisplay, related('contact_notes', 'contact_id'))
export const useCompanyNotes = subjectHook(companyNotesSql, contactNoteDisplay, related('company_notes', 'company_id'))
export const useTaggedNotes = subjectHook(taggedNotesSql, contactNoteDisplay, tagging)
export const useContactTouches = subjectHook(
  contactTouchesSql,
  contactTouchDisplay,
  related('contact_touches', 'contact_id'),
)
export const useContactLinkedinChanges = subjectHook(
  contactLinkedinSql,
  linkedinChangeDisplay,
  related('linkedin_profile_changes', 'contact_id'),
)
