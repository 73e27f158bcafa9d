import type { AgentLayer } from '../rail/context-panel.tsx'
import { ContextPanelUnavailable } from '../rail/panel-states.tsx'

/** Stub: Qiro's panel is not built yet. */
export const AgentPanelContainer = (_props: { view: AgentLayer; onClose: () => void }) => (
  <ContextPanelUnavailable title="Qiro" detail="This version can’t talk to Qiro here yet." />
)
