import { Button } from '@zenqo/ui/buttons/button.tsx'

export default function DesktopLogin({ hasFailed }: { hasFailed: boolean }) {
  return (
    <main className="grid min-h-dvh place-content-center gap-3">
      <h1 className="type-title-2">Sign in or sign up</h1>
      {hasFailed && <p role="alert">We couldn't sign you in just then. Try again.</p>}
      <Button onClick={() => void zenqoDesktop?.openLogin('google')}>Continue with Google</Button>
      <Button onClick={() => void zenqoDesktop?.openLogin('azure')}>Continue with Microsoft</Button>
    </main>
  )
}
