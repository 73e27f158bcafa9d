import type { Company, Industry } from './companies.ts'
import type { Random } from './random.ts'

export interface Career {
  title: string
  headline: string
  bio: string
  /** The present role first. */
  roles: Role[]
  schools: School[]
  skills: string[]
  languages: string[]
}
interface Role {
  title: string
  companyName: string
  isCurrent: boolean
  /** Year and month, such as "2021-03". */
  startDate: string
  endDate?: string
  description?: string
}
interface School {
  schoolName: string
  degree: string
  fieldOfStudy: string
  startYear: number
  endYear: number
}

interface Field {
  titles: readonly string[]
  juniorTitles: readonly string[]
  studies: readonly string[]
  skills: readonly string[]
  passions: readonly string[]
}

const FIELDS: Record<'lead' | 'engineering' | 'sales' | 'operations' | 'people' | 'money' | 'words', Field> = {
  lead: {
    titles: ['Chief Executive', 'Founder', 'Managing Director', 'Co-founder', 'General Manager'],
    juniorTitles: ['Head of Strategy', 'Chief of Staff', 'Project Lead'],
    studies: ['Economics', 'Industrial Engineering', 'Business Administration'],
    skills: ['Strategy', 'Fundraising', 'Hiring', 'Board relations', 'Negotiation'],
    passions: ['building companies that outlast their founders', 'small teams with large tasks'],
  },
  engineering: {
    titles: ['Head of Engineering', 'Chief Technology Officer', 'Principal Engineer', 'Lead Electrical Engineer'],
    juniorTitles: ['Software Engineer', 'Systems Engineer', 'Research Assistant'],
    studies: ['Computer Science', 'Electrical Engineering', 'Physics', 'Mechatronics'],
    skills: ['System design', 'Control software', 'Python', 'Power electronics', 'Safety cases', 'Mentoring'],
    passions: ['machines that are easy to repair', 'plain software for hard places'],
  },
  sales: {
    titles: ['Head of Partnerships', 'Sales Director', 'Commercial Director', 'Account Director'],
    juniorTitles: ['Account Manager', 'Business Developer', 'Sales Engineer'],
    studies: ['International Business', 'Marketing', 'Communication'],
    skills: ['Partnerships', 'Tenders', 'Pricing', 'Key accounts', 'Public speaking'],
    passions: ['deals that both sides still like after a year', 'bringing the right people to one table'],
  },
  operations: {
    titles: ['Chief Operating Officer', 'Head of Operations', 'Programme Manager', 'Fleet Manager'],
    juniorTitles: ['Operations Analyst', 'Planner', 'Site Manager'],
    studies: ['Logistics', 'Civil Engineering', 'Supply Chain Management'],
    skills: ['Planning', 'Procurement', 'Lean', 'Safety', 'Commissioning'],
    passions: ['schedules that survive the weather', 'quiet shifts'],
  },
  people: {
    titles: ['Head of People', 'Talent Partner', 'Community Lead'],
    juniorTitles: ['Recruiter', 'People Partner', 'Trainer'],
    studies: ['Psychology', 'Sociology', 'Human Resources'],
    skills: ['Hiring', 'Coaching', 'Facilitation', 'Employment law'],
    passions: ['helping people find work they are proud of', 'honest feedback'],
  },
  money: {
    titles: ['Chief Financial Officer', 'Investment Director', 'Partner', 'Head of Project Finance'],
    juniorTitles: ['Analyst', 'Associate', 'Controller'],
    studies: ['Finance', 'Mathematics', 'Accounting'],
    skills: ['Project finance', 'Valuation', 'Due diligence', 'Modelling', 'Reporting'],
    passions: ['numbers that tell the truth early', 'patient capital'],
  },
  words: {
    titles: ['Editor', 'Head of Communications', 'Policy Director', 'Design Director'],
    juniorTitles: ['Journalist', 'Policy Adviser', 'Designer'],
    studies: ['Journalism', 'Public Policy', 'Design', 'History'],
    skills: ['Writing', 'Interviewing', 'Public affairs', 'Brand', 'Research'],
    passions: ['stories about people who make things', 'rules that people understand'],
  },
}

const INVESTORS: readonly Industry[] = ['Finance', 'Investment']
const SCHOOLS = [
  'University of Edinburgh',
  'Delft University of Technology',
  'University of Cape Town',
  'University of São Paulo',
  'National University of Singapore',
  'Technical University of Munich',
  'University of Toronto',
  'Seoul National University',
  'University of Nairobi',
  'Politecnico di Milano',
  'University of Copenhagen',
  'Indian Institute of Science',
]
const LANGUAGES = ['German', 'French', 'Spanish', 'Portuguese', 'Mandarin', 'Arabic', 'Hindi', 'Japanese', 'Dutch']

/** `rank` counts the people of the company: its first one leads it. */
export function careerOf(random: Random, company: Company, companies: readonly Company[], rank: number): Career {
  const { titles, juniorTitles, studies, skills, passions } = FIELDS[fieldFor(random, company, rank)]
  const title = random.pick(titles)
  const startYear = random.integer(Math.max(company.founded, 2014), 2024)
  const earlierYears = random.integer(2, 6)
  const earlierStart = startYear - earlierYears
  const passion = random.pick(passions)
  return {
    title,
    headline: random.pick([
      `${title} at ${company.name}`,
      `${title} at ${company.name} | ${random.some(skills, 2).join(' · ')}`,
      `${title}, ${company.name}. I care about ${passion}`,
    ]),
    bio: `I work at ${company.name}, which ${company.does}. Before that I spent ${earlierYears} years learning the trade. I care about ${passion}.`,
    roles: [
      {
        title,
        companyName: company.name,
        isCurrent: true,
        startDate: month(random, startYear),
        description: `${company.name} ${company.does}.`,
      },
      {
        title: random.pick(juniorTitles),
        companyName: random.pick(companies).name,
        isCurrent: false,
        startDate: month(random, earlierStart),
        endDate: `${startYear}-01`,
      },
    ],
    schools: [
      {
        schoolName: random.pick(SCHOOLS),
        degree: random.pick(['Master of Science', 'Bachelor of Arts', 'Master of Arts', 'Bachelor of Engineering']),
        fieldOfStudy: random.pick(studies),
        startYear: earlierStart - 4,
        endYear: earlierStart,
      },
    ],
    skills: random.some(skills, 4),
    languages: ['English', ...random.some(LANGUAGES, random.integer(0, 2))],
  }
}

function fieldFor(random: Random, company: Company, rank: number): keyof typeof FIELDS {
  if (INVESTORS.includes(company.industry)) return 'money'
  if (rank === 0) return 'lead'
  if (company.industry === 'Media') return 'words'
  return random.pick(['engineering', 'engineering', 'sales', 'operations', 'people', 'money', 'words'])
}

const month = (random: Random, year: number) => `${year}-${String(random.integer(1, 12)).padStart(2, '0')}`
