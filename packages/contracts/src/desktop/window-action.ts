/** Why the main window was brought forward. The page pulls it once and acts on it. */
export type WindowAction =
  /** A path of the app page, such as "/dashboard/settings". */
  { kind: 'route'; route: string } | { kind: 'ask-qiro' } | { kind: 'feedback' }
