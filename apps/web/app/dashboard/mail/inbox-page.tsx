import { InboxShell } from './inbox/inbox-shell.tsx'

export default function InboxPage() {
  return <InboxShell />
}
