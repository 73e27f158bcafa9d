import { linkedinProfileChanges } from '@zenqo/local-db/schema/tables/people/linkedin-profile-changes.ts'
import { rowsOf, type TableRows } from '../../sample/table-rows.ts'
import { createRandom } from '../../sample/world/random.ts'

interface FeedRow {
  id: string
  workspace_id: string
  event_type: string
  contact_id?: string
  event_data: Record<string, unknown>
  created_at: string
}

/** The changes on people's profiles that the feed's events report, so that a person's timeline agrees with the feed. */
export function profileChangeRows(events: readonly FeedRow[]): TableRows {
  return rowsOf(
    linkedinProfileChanges,
    events.flatMap(({ id, workspace_id, event_type, contact_id, event_data: data, created_at }) => {
      if (!contact_id) return []
      const text = (...keys: string[]) => keys.map(key => data[key]).find(value => typeof value === 'string') ?? null
      const schoolName = text('newEducation')
      return {
        id: createRandom(`${id} change`).uuid(),
        contact_id,
        workspace_id,
        change_type: event_type,
        old_value: text('previousValue', 'previousLocation'),
        new_value: text('newValue', 'newLocation', 'newEducation'),
        old_title: text('previousTitle'),
        old_company: text('previousCompany'),
        new_title: text('newTitle'),
        new_company: text('newCompany'),
        metadata: { isPromotion: data['isPromotion'] === true, addedSchools: schoolName ? [{ schoolName }] : [] },
        detected_at: created_at,
        is_processed: true,
      }
    }),
  )
}
