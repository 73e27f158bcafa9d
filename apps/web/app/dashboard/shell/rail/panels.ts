import { registerPanel } from './panel-registry.ts'

// One line for each type of view.
registerPanel('results-list', async () => (await import('../../rail/results-list-panel.tsx')).ResultsListPanelContainer)
