import { ComposeToasts } from './compose-toast-strip.tsx'

/** What floats over every screen while mail is written. Stub: sessions have no windows or pills yet. */
export const ComposeWindowHost = () => <ComposeToasts />
