import { GetStartedGate } from './get-started-gate.tsx'
import { HomeShell } from './home-shell.tsx'

export default function HomePage() {
  return (
    <>
      <GetStartedGate />
      <HomeShell />
    </>
  )
}
