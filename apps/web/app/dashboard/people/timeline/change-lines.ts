import { type LinkedinChangeSignal, positionLabel } from '@zenqo/local-db/feed/linkedin-change.ts'
import { describeJobChange, describeLocation } from '../../feed/signal-describers.ts'

export interface ChangeLines {
  title: string
  detail: string | null
}

const previously = (value: string | null) => value && `Previously ${value}`

/** How the timeline words a change of a LinkedIn profile. */
export function changeLines(signal: LinkedinChangeSignal): ChangeLines {
  const { newValue, previousValue } = signal
  switch (signal.kind) {
    case 'headline_change':
      return { title: newValue ?? 'Headline updated', detail: previously(previousValue) }
    case 'bio_change':
      return { title: 'Bio updated', detail: newValue }
    case 'location_change':
      return {
        title: `Moved to ${describeLocation({ newLocation: newValue }).current}`,
        detail: previously(previousValue),
      }
    case 'education_change': {
      const isAdded = newValue !== null || signal.addedSchools.length > 0
      return { title: isAdded ? 'Education added' : 'Education removed', detail: newValue }
    }
    default:
      return jobLines(signal)
  }
}

function jobLines(signal: LinkedinChangeSignal): ChangeLines {
  const { current, previous } = describeJobChange(signal)
  switch (signal.jobChangeKind) {
    case 'role_added':
      return { title: `Added a role · ${current || 'New role'}`, detail: null }
    case 'role_ended':
      return { title: `Ended a role · ${previous ?? 'Role'}`, detail: null }
    case 'role_change':
      return { title: signal.titleLine, detail: previously(signal.previousLine) }
    default: {
      const { newTitle, newCompany, previousTitle, previousCompany } = signal
      const verb = signal.kind === 'promotion' ? 'Promoted to' : 'Became'
      const from = positionLabel(previousTitle, previousCompany === newCompany ? null : previousCompany)
      return {
        title: newTitle ? `${verb} ${newTitle}` : current || 'New role',
        detail: [newCompany, from && `from ${from}`].filter(Boolean).join(' · ') || null,
      }
    }
  }
}
