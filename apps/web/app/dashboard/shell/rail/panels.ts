import { registerPanel } from './panel-registry.ts'

// One line for each type of view.
registerPanel('results-list', async () => (await import('../../rail/results-list-panel.tsx')).ResultsListPanelContainer)
registerPanel('company', async () => (await import('../../people/company-rail-container.tsx')).CompanyRailContainer)
registerPanel('calendar', async () => (await import('../../calendar/calendar-panel.tsx')).CalendarPanelContainer)
registerPanel(
  'event-details',
  async () => (await import('../../calendar/event-details-panel.tsx')).EventDetailsContainer,
)
registerPanel('place', async () => (await import('../../network/place-panel.tsx')).PlacePanel)
registerPanel('task', async () => (await import('../../reminders/task-panel.tsx')).TaskPanelContainer)
registerPanel('profile', async () => (await import('../../people/contact-rail-container.tsx')).ContactRailContainer)
registerPanel('duplicate', async () => (await import('../../people/duplicate-panel.tsx')).DuplicatePanelContainer)
registerPanel('thread', async () => (await import('../../mail/thread-panel.tsx')).ThreadPanelContainer)
