/*
 * Answers questions about tasks, received mail and the news feed, and changes nothing. Each rule
 * narrows its lookup by the words or a period, runs it inside a tool call, and stops with a plain
 * sentence when the total is zero. Otherwise it lists the rows and passes references to the turn
 * with the total, which can be larger than the number of rows listed. Mail and news need a second
 * lookup to find the contacts behind their rows.
 */
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { contains, ownedBy } from '../../../../database/query.ts'
import { dateText, dayText, localMoment } from '../../../../sample/world/local-time.ts'
import { asText, DAY_MS } from '../../../../sample/world/moments.ts'
import { contactReference, findContacts } from '../lookup/people.ts'
import { emailReference, findEmails, findTasks, taskReference } from '../lookup/work.ts'
import { rule } from '../play.ts'
import { counted, listing, MAX_ROWS, plain, withTotal } from '../wording.ts'

const NEWS_DAYS = 14

export const whatIsDue = rule(/\b(over)?due\b|\bmy (tasks|reminders|to-?dos)\b/i, 'Check your tasks', async turn => {
  const { now, timezone } = turn
  const day = /\b(today|tomorrow)\b/i.exec(turn.text)?.[1]?.toLowerCase()
  // The bound is exclusive and lies past the named day: an offset of 1 for today, 2 for tomorrow.
  // There is no lower bound, so a task that was due last week also counts as due today. Without a
  // day the value stays undefined and the filter becomes TRUE.
  const before = day && asText(localMoment(now, timezone, day === 'today' ? 1 : 2))
  const { tasks, total } = await turn.tool('list_tasks', { dueBefore: before }, 'Reading your tasks', () =>
    findTasks(turn, before ? sql`t.due_at < ${before}` : sql`TRUE`),
  )
  const which = day ? ` due by the end of ${day}` : ''
  if (total === 0) return turn.say(`You have no open tasks${which}.`)
  const lines = tasks.map(({ title, dueAt }) => {
    // Reached only when no day was named, since in SQL a null due_at never passes the comparison
    // with a bound.
    if (!dueAt) return plain(title)
    return `${plain(title)}: ${dueAt.getTime() < now ? 'was due' : 'due'} ${dayText(dueAt, timezone)}`
  })
  await turn.say(listing(`You have ${counted(total, 'open task')}${which}`, lines, total))
  turn.refer(tasks.map(taskReference), total)
})

export const findMail = rule(
  /\b(?:e-?)?mails? (?:\w+ ){0,3}?(from|about) (.+)/i,
  'Search your mail',
  async (turn, relation, words) => {
    const isSender = relation.toLowerCase() === 'from'
    const text = words.replace(/^the /i, '')
    // concat_ws skips nulls, so a sender without a name is still found by address, and a mail
    // without a stored body by its subject or snippet. Plain concatenation with || would turn the
    // whole text null and lose such mails.
    const searched = isSender
      ? sql`concat_ws(' ', m.from_name, m.from_email)`
      : sql`concat_ws(' ', m.subject, (SELECT body_text FROM mail_bodies WHERE message_id = m.id), m.snippet)`
    const { emails, total } = await turn.tool(
      'search_emails',
      { [isSender ? 'from' : 'query']: text },
      'Searching your mail',
      () => findEmails(turn, contains(searched, text)),
    )
    const which = `${isSender ? 'from' : 'about'} “${plain(text)}”`
    if (total === 0) return turn.say(`I found no mail ${which}.`)
    const lines = emails.map(
      ({ subject, fromName, at }) => `${plain(subject)}, from ${plain(fromName)} on ${dateText(at, turn.timezone)}`,
    )
    await turn.say(listing(`You have received ${counted(total, 'mail')} ${which}`, lines, total))
    // Looks up only the senders of the listed mails, by primary address. A sender who isn't a
    // contact gets no reference, though the mail keeps its own. The total passed on below counts
    // mails, not references.
    const senders = await findContacts(
      turn,
      sql`c.primary_email = ANY (${emails.map(email => email.fromEmail)}::text[])`,
    )
    turn.refer([...emails.map(emailReference), ...senders.contacts.map(contactReference)], total)
  },
)

export const whatIsNew = rule(/\bwhat('s| is) new\b|\bany news\b/i, 'Read your feed', async turn => {
  // A rolling window counted back from the turn's moment, 14 times 24 hours, not from the start of
  // a day.
  const since = asText(turn.now - NEWS_DAYS * DAY_MS)
  type Item = { id: string; title: string; contactId: string | null; companyId: string | null; company: string | null }
  // The window count is taken before LIMIT applies, so each row carries the number of all matches,
  // even beyond MAX_ROWS. Ordering by id as well settles ties between events of the same moment,
  // so the same rows make the cut each time.
  const { items, total } = await turn.tool('search_feed', { since }, 'Reading your feed', async () => {
    const { rows, total } = withTotal(
      await turn.query(sql<Item & { total: number }>`
        SELECT id, title, contact_id AS "contactId", company_id AS "companyId", company_name AS company, count(*) OVER () AS total
        FROM feed_events f WHERE ${ownedBy(turn.account, 'f')} AND NOT is_dismissed AND created_at >= ${since}
        ORDER BY created_at DESC, id LIMIT ${MAX_ROWS}`),
    )
    return { items: rows, total }
  })
  const period = `in your network in the last ${NEWS_DAYS} days`
  if (total === 0) return turn.say(`Nothing has happened ${period}.`)
  await turn.say(
    listing(
      `${counted(total, 'thing')} happened ${period}`,
      items.map(({ title }) => plain(title)),
      total,
    ),
  )
  // flatMap drops the items without a contact, because an empty array adds nothing. If none has
  // one, the array is empty and matches nobody; the cast gives it a type even then. An id that
  // occurs twice still finds its contact once.
  const { contacts } = await findContacts(
    turn,
    sql`c.id = ANY (${items.flatMap(item => item.contactId ?? [])}::uuid[])`,
  )
  // A company needs both its id and its name to become a reference; an item that lacks either is
  // left out.
  const companies = items.flatMap(({ companyId, company }) =>
    companyId && company ? [{ kind: 'company', companyId, name: company } as const] : [],
  )
  turn.refer([...contacts.map(contactReference), ...companies], total)
})
