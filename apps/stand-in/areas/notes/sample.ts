import { companyNotes, contactNotes } from '@zenqo/local-db/schema/tables/notes-and-tasks/notes.ts'
import { rowsOf, type TableRows } from '../../sample/table-rows.ts'
import type { Company } from '../../sample/world/companies.ts'
import { asText, WORKING_DAY_MS, workingMomentBefore } from '../../sample/world/moments.ts'
import type { Owner } from '../../sample/world/owner.ts'
import type { Person } from '../../sample/world/people.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'

/** "@" stands for the mention of a person, "#" for that of a company. */
const ABOUT_PEOPLE = [
  'Prefers a call to a mail, and never before ten.',
  'Met at the port conference. We talked about shift work and about bread.',
  'Two children, the younger one starts school in September.',
  'Decides together with @. Talk to both, or to neither.',
  'Wants numbers on one page. Hates slides.',
  'Training for a marathon in spring. Ask how it goes.',
  'Used to work with @ and speaks warmly of that time.',
  'Vegetarian. Knows every good place around the harbour.',
  'Budget is fixed in October, so come with a proposal in August.',
  'Said that their biggest worry is finding electricians.',
  'Owes me the name of the book about cranes.',
  'Introduced by @ last winter.',
  'Careful with promises, and keeps every one.',
  'Learning Portuguese. Write a line in it!',
  'Sits on the advisory board of # and can open doors there.',
]
const ABOUT_COMPANIES = [
  'New site opens next year. They will need power before they need a roof.',
  'Buying is done by a committee of five that meets on the first Tuesday of the month.',
  '@ is the person to ask about contracts.',
  'They tried a competitor for a year and stopped because of the support.',
  'Family-owned. The founder still walks the floor every morning.',
  'Their press page says 2030, their engineers say 2033.',
]

function* noteRows(
  seed: string,
  owner: Owner,
  now: number,
  people: readonly Person[],
  companies: readonly Company[],
): Generator<TableRows> {
  const random = createRandom(`${seed} notes`)
  const write = (texts: readonly string[], index: number) => {
    const text = texts[index % texts.length]!
    const offset = text.search(/[@#]/)
    const { id, name } = text.includes('#') ? random.pick(companies.slice(1, 60)) : random.pick(people)
    const mention = { name, offset, length: name.length + 1 }
    const at = asText(workingMomentBefore(now, (index + random.next()) * 2 * WORKING_DAY_MS))
    const content = text.replace(/[@#]/, `@${name}`)
    return {
      id: random.uuid(),
      user_id: owner.userId,
      workspace_id: owner.workspaceId,
      content,
      content_plain: content,
      mentions: text.includes('@') ? [{ contactId: id, ...mention }] : [],
      company_mentions: text.includes('#') ? [{ companyId: id, ...mention }] : [],
      tagged_ids: offset === -1 ? [] : [id],
      is_ai_generated: index % 7 === 1,
      pinned: random.chance(0.1),
      created_at: at,
      updated_at: at,
    }
  }
  const subjects = random.some(people, 40)
  yield rowsOf(
    contactNotes,
    subjects.map((person, index) => ({ ...write(ABOUT_PEOPLE, index), contact_id: person.id })),
  )
  yield rowsOf(
    companyNotes,
    random
      .some(companies.slice(1, 60), 12)
      .map((company, index) => ({ ...write(ABOUT_COMPANIES, index), company_id: company.id })),
  )
}

export default defineSample(({ seed, owner, now, close, companies }) => noteRows(seed, owner, now, close, companies))
