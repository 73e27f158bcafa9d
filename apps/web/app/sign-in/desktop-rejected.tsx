import type { AuthRejectionReason } from '@zenqo/contracts/desktop/sign-in.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'

export default function DesktopRejected({ reason, onRetry }: { reason: AuthRejectionReason; onRetry: () => void }) {
  return (
    <main className="grid min-h-dvh place-content-center gap-3">
      <p role="status">{reason}</p>
      <Button onClick={onRetry}>Back to sign in</Button>
    </main>
  )
}
