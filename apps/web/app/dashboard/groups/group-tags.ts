import { sql, type Sql } from '@zenqo/local-db/schema/sql.ts'

// The tags in `smart_rules.computedGroupTags` that mark the groups which the system keeps.

/** The older form of Top 20. */
export const VOUCH_CIRCLE_GROUP_TAG = 'vouch_circle'
export const TOP20_GROUP_TAG = 'top_20'
export const NURTURE_GROUP_TAG = 'nurture'
export const SAVED_GROUP_TAG = 'saved'

/** JSON that `smart_rules` contains when the group carries the tag. */
const rulesFilter = (tag: string) => JSON.stringify({ computedGroupTags: [tag] })
export const VOUCH_CIRCLE_RULES_FILTER = rulesFilter(VOUCH_CIRCLE_GROUP_TAG)
export const TOP20_RULES_FILTER = rulesFilter(TOP20_GROUP_TAG)
export const NURTURE_RULES_FILTER = rulesFilter(NURTURE_GROUP_TAG)
export const SAVED_RULES_FILTER = rulesFilter(SAVED_GROUP_TAG)

export type GroupIdentity = 'top_20' | 'nurture' | 'ordinary'

/** The `GroupIdentity` of a group's `smart_rules` column. */
export const groupIdentitySql = (rules: Sql): Sql => sql`
  CASE WHEN ${rules} @> ${VOUCH_CIRCLE_RULES_FILTER}::text::jsonb OR ${rules} @> ${TOP20_RULES_FILTER}::text::jsonb THEN 'top_20'
    WHEN ${rules} @> ${NURTURE_RULES_FILTER}::text::jsonb THEN 'nurture' ELSE 'ordinary' END`
