import { LinkedinGlyph, WhatsappGlyph } from '@zenqo/ui/icons/brand-glyphs.tsx'
import type { Glyph } from '@zenqo/ui/icons/glyph.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { TIMELINE_ICON_SEMANTICS } from '@zenqo/ui/icons/timeline-icons.ts'

export interface SignalDescriptor {
  Icon: Glyph
  label: string
}

const entry = (kind: keyof typeof TIMELINE_ICON_SEMANTICS, label: string): SignalDescriptor => ({
  Icon: SEMANTIC_ICONS[TIMELINE_ICON_SEMANTICS[kind]],
  label,
})

/** The kinds of things that happen to a person or a company. */
export type SignalKind = keyof typeof SIGNAL_REGISTRY

export const SIGNAL_REGISTRY = {
  job_change: entry('job_change', 'New role'),
  promotion: entry('promotion', 'Promoted'),
  role_change: entry('role_change', 'Role change'),
  headline_change: entry('headline_change', 'Headline'),
  bio_change: entry('bio_change', 'Bio'),
  location_change: entry('location_change', 'Moved'),
  education_change: entry('education_change', 'Education'),
  company_funding: entry('company_funding', 'Funding'),
  company_headcount_change: entry('company_headcount_change', 'Headcount'),
  email: entry('email', 'Email'),
  whatsapp: { Icon: WhatsappGlyph, label: 'Chat' },
  linkedin: { Icon: LinkedinGlyph, label: 'LinkedIn' },
  meeting: entry('meeting', 'Meeting'),
  met_in_person: entry('met_in_person', 'Met'),
  note: entry('note', 'Note'),
  import: entry('import', 'Synced'),
  system_message: entry('system_message', 'Update'),
} satisfies Record<string, SignalDescriptor>

export const signalDescriptor = (kind: string): SignalDescriptor =>
  SIGNAL_REGISTRY[Object.hasOwn(SIGNAL_REGISTRY, kind) ? (kind as SignalKind) : 'system_message']

export function SignalIcon({ kind, className }: { kind: string; className?: string }) {
  const { Icon } = signalDescriptor(kind)
  return <Icon aria-hidden="true" size={16} className={className} />
}
