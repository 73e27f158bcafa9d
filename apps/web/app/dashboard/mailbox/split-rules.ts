import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { type Sql, sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { accountScopeSql } from '../connections/account-scope.ts'

// Which conversations a tab shows, as conditions on `mail_threads t`. Every leaf is true or false, never NULL, so
// that NOT is an exact complement: each conversation of the inbox is in either Important or Other.

/** What decides a tab's members. */
export interface Split {
  /** Any kind but "system" matches nothing. */
  kind: string
  /** A key of the view rules, "team" or "vip". */
  category: string | null
  senderDomains?: readonly string[]
  senderEmails?: readonly string[]
}

/** A split under one account, or under all. */
export interface SplitList {
  split: Split
  accountId: string | null
}

export const ALL_MAIL_SPLIT: Split = { kind: 'system', category: 'all' }

const joined = (rules: Sql[], operator: string) =>
  rules.reduce((left, right) => sql`${left} ${sqlText(operator)} ${right}`)
const and = (...rules: Sql[]) => sql`(${joined(rules, 'AND')})`
const or = (...rules: Sql[]) => sql`(${joined(rules, 'OR')})`
const not = (rule: Sql) => sql`(NOT ${rule})`
const flag = (column: string) => sqlText(`t.${column} IS TRUE`)
const missing = (column: string) => sqlText(`t.${column} IS NULL`)
const is = (column: string, constant: string) => sqlText(`COALESCE(t.${column} = '${constant}', false)`)

const NOTHING = sql`false`
const ELIGIBLE = flag('eligible')
const INBOX = and(ELIGIBLE, flag('has_inbox'))
/** The classifier has judged the conversation as it is now. */
const FRESH = sql`COALESCE(t.source_revision = t.classified_revision, false)`
const SECURITY = is('category', 'security')

export const needsYou = (now: string) =>
  and(flag('needs_you'), not(sql`COALESCE(t.needs_you_hidden_until > ${now}::timestamptz, false)`))

/** The provider's sorting decides. Without one, a conversation is important until the classifier is sure it isn't. */
function important(now: string): Sql {
  const judged = or(
    not(FRESH),
    missing('category'),
    missing('needs_you'),
    missing('waiting'),
    needsYou(now),
    is('category', 'calendar'),
    is('rule_effect', 'important'),
    and(not(is('rule_effect', 'keep_out')), or(flag('important'), is('category', 'conversation'), flag('waiting'))),
  )
  const [providerMain, providerRest] = [is('provider_pile', 'main'), is('provider_pile', 'rest')]
  return or(
    is('member_rule', 'important'),
    and(providerMain, not(is('member_rule', 'keep_out'))),
    SECURITY,
    and(not(providerMain), not(providerRest), judged),
  )
}

const isAmong = (value: Sql, list: readonly string[] = []) =>
  sql`COALESCE(${value} = ANY (${list.map(entry => entry.toLowerCase())}::text[]), false)`

const VIEWS = new Map<string | null, (now: string, split: Split) => Sql>([
  ['all', () => ELIGIBLE],
  ['important', now => and(INBOX, important(now))],
  ['other', now => and(INBOX, not(important(now)))],
  ['needs_you', now => and(ELIGIBLE, needsYou(now))],
  ['waiting', () => and(ELIGIBLE, flag('waiting'))],
  ['calendar', () => and(INBOX, FRESH, is('category', 'calendar'))],
  ['news', () => and(INBOX, FRESH, is('category', 'newsletter'))],
  ['team', (_, split) => and(INBOX, isAmong(sql`split_part(lower(t.from_email), '@', 2)`, split.senderDomains))],
  ['vip', (_, split) => and(INBOX, isAmong(sql`lower(t.from_email)`, split.senderEmails))],
])

/** `now` is an ISO time. */
export const getConversationSplitPredicate = (split: Split, now: string): Sql =>
  (split.kind === 'system' && VIEWS.get(split.category)?.(now, split)) || NOTHING

/** Which conversations can be in a list at all. Those of a removed account are in none. */
export const listedFilter = ({ userId, workspaceId }: AccountScope) => sql`
  t.user_id = ${userId} AND t.workspace_id = ${workspaceId} AND t.eligible = true AND t.superseded_by IS NULL
  AND NOT EXISTS (
    SELECT FROM provider_connections pc
    WHERE pc.id = t.connection_id AND pc.user_id = ${userId} AND pc.workspace_id = ${workspaceId}
      AND pc.deactivated_at IS NOT NULL
  )`

/** Which of those are in a list. */
export const memberFilter = ({ split, accountId }: SplitList, now: string) =>
  sql`${getConversationSplitPredicate(split, now)}${sqlText(accountScopeSql('t', accountId))}`

/** The whole WHERE condition of a list. */
export const splitFilter = (list: SplitList, scope: AccountScope, now: string) =>
  sql`${listedFilter(scope)} AND ${memberFilter(list, now)}`

/** Equal for lists with the same members. */
export const specKey = ({ split, accountId }: SplitList) =>
  JSON.stringify([split.kind, split.category, split.senderDomains ?? [], split.senderEmails ?? [], accountId])
