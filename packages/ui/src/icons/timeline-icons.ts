import type { SemanticIconName } from './semantic-icons.ts'

/** What the kinds of a person's or company's timeline entries show. */
export const TIMELINE_ICON_SEMANTICS = {
  bio_change: 'timeline.bioChange',
  company_funding: 'timeline.companyFunding',
  company_headcount_change: 'timeline.companyHeadcountChange',
  education_change: 'timeline.educationChange',
  email: 'timeline.email',
  headline_change: 'timeline.headlineChange',
  import: 'timeline.import',
  job_change: 'timeline.jobChange',
  location_change: 'timeline.locationChange',
  meeting: 'timeline.meeting',
  met_in_person: 'timeline.metInPerson',
  note: 'timeline.note',
  promotion: 'timeline.promotion',
  role_change: 'timeline.roleChange',
  system_message: 'timeline.systemMessage',
} satisfies Record<string, SemanticIconName>
