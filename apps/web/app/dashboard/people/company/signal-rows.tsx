/*
 * Renders company signals as a list, each with an icon, a title, optional detail and a time. The
 * wording and the press link come from the helpers in company-signals, and this code picks the
 * icon and decides whether the title is a link.
 */
import type { CompanySignal } from '@zenqo/contracts/company-detail.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { signalDescriptor } from '../../feed/signal-registry.tsx'
import { Link } from '../../navigation/link.tsx'
import { EXTERNAL } from '../entity/entity-pieces.tsx'
import { companySignalPresentation, pressLink } from './company-signals.ts'

/**
 * The signal id is the row key, so ids must be unique within the list.
 */
export const SignalRows = ({ signals }: { signals: readonly CompanySignal[] }) => (
  <ul className="-mt-2 divide-y divide-hairline">
    {signals.map(signal => (
      <SignalRow key={signal.id} signal={signal} />
    ))}
  </ul>
)

function SignalRow({ signal }: { signal: CompanySignal }) {
  const { kind, title, detail } = companySignalPresentation(signal)
  const press = pressLink(signal)
  // companySignalPresentation gives every type but funding the headcount kind, so people who
  // joined need this exception to get the people icon.
  const KindGlyph =
    signal.changeType === 'people_joined' ? SEMANTIC_ICONS['status.people'] : signalDescriptor(kind).Icon
  // The document icon hangs on a usable press link, not on the signal type alone.
  const Icon = press ? SEMANTIC_ICONS['status.document'] : KindGlyph
  // A period label, when there is one, replaces the detection date.
  return (
    <li className="flex gap-3 py-3">
      <span className="grid size-[30px] shrink-0 place-items-center rounded-md bg-surface-2 text-ink-3">
        <Icon aria-hidden="true" size={16} />
      </span>
      <div className="min-w-0 flex-1 self-center wrap-break-word">
        <p className="type-row-dense text-ink-1">
          {press ? (
            <Link href={press.url} {...EXTERNAL} className="underline-offset-4 hover:underline">
              {title}
            </Link>
          ) : (
            title
          )}
        </p>
        {detail && <p className="type-secondary text-ink-3">{detail}</p>}
        {press?.source && <p className="type-caption mt-0.5 text-ink-4">{press.source}</p>}
      </div>
      <p className="type-meta shrink-0 pt-1.5 text-ink-4">
        {signal.periodLabel ?? <Time iso={signal.detectedAt} mode="date" />}
      </p>
    </li>
  )
}
