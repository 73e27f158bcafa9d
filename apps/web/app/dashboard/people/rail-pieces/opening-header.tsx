import { PanelColumn } from '../../rail/panel-column.tsx'

/** Stands for a person or company of which only the name is known yet. */
export const OpeningHeader = ({ name, status }: { name: string; status: string }) => (
  <PanelColumn className="gap-1.5">
    <h2 className="type-title-3 wrap-break-word">{name}</h2>
    <p role="status" className="type-secondary text-ink-3">
      {status}
    </p>
  </PanelColumn>
)
