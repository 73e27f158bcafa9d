/** Counts pages and sessions. */
export const DesktopAnalytics = () => null
