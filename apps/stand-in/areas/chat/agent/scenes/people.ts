import type { SemanticReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { companyReferences, contactLine, contactReference, findContacts } from '../lookup/people.ts'
import { emailReference, eventReference, groupReference, taskReference } from '../lookup/work.ts'
import { bullets, plain } from '../wording.ts'
import { castOf, pick, scene } from './scene.ts'

const external = (
  name: string,
  profileUrl: string,
  details: { headline: string } | { evidence: string },
): SemanticReference => ({
  kind: 'external',
  name,
  profileUrl,
  ...details,
})

const STRANGERS = [
  external('Noor Vasquez', `${LINKEDIN_ORIGIN}/in/noor-vasquez-example`, { evidence: 'Headline: Harbour master' }),
  external('Sam Okafor', `${LINKEDIN_ORIGIN}/in/sam-okafor-one`, { headline: 'Grid engineer' }),
  external('Sam Okafor', `${LINKEDIN_ORIGIN}/in/sam-okafor-two`, { headline: 'Ship broker' }),
  external('Ivo Brandt', 'https://profiles.invalid/in/ivo-brandt', { headline: 'His address is not on LinkedIn' }),
]

export const peopleScenes = [
  scene('people', async turn => {
    const { people, emails, events, tasks, groups } = await castOf(turn)
    const [person, email, other, event, task, group] = [
      pick(people),
      pick(emails),
      pick(emails, 1),
      pick(events),
      pick(tasks),
      pick(groups),
    ]
    const outputs = {
      query_companies: {
        ok: true,
        data: { companies: [{ globalCompanyId: person.companyId, companyName: person.company }] },
      },
      search_emails: { emails: emails.slice(0, 2) },
      get_email_thread: { thread_id: other.conversationId, subject: other.subject },
      get_calendar: { events: events.slice(0, 2) },
      list_tasks: { tasks: tasks.slice(0, 2) },
      get_groups: { groups: groups.slice(0, 2) },
      get_group_members: { group },
      get_meeting_brief: { event },
    }
    for (const [toolName, output] of Object.entries(outputs)) turn.toolResult(toolName, { output })
    const named = people.slice(0, 7)
    await turn.say(
      [
        bullets(named.map(contactLine)),
        'Outside your contacts there are **Noor Vasquez** and Ivo Brandt. Two people are called Sam Okafor, so that name gets no chip.',
        `See also the mail ${plain(email.subject)}, the thread ${plain(other.subject)}, the meeting ${plain(event.title)}, the task ${plain(task.title)} and the group ${plain(group.name)}.`,
      ].join('\n\n'),
    )
    turn.refer([
      ...named.map(contactReference),
      ...STRANGERS,
      ...companyReferences(named),
      emailReference(email),
      { kind: 'email_thread', threadId: other.conversationId!, name: other.subject },
      eventReference(event),
      taskReference(task),
      groupReference(group),
    ])
  }),
  scene('people without text', async turn => {
    const { contacts, total } = await turn.tool('search_contacts', {}, 'Searching your contacts', () =>
      findContacts(turn, sql`TRUE`, { limit: 5 }),
    )
    turn.refer(contacts.map(contactReference), total)
  }),
]
