/*
 * Shows an errand's title and, when it is being observed, its state with a Stop button. The card
 * keeps only the progress of its own stop request and lays that over the observed state.
 */
import { useState } from 'react'
import { CardError, ChatActionCard, MutedLine, QuietButton } from './card-parts.tsx'

const ERRAND = 'Errand'
const WAITING = 'waiting to start'
const SETTING_UP = 'setting up your computer'
const STOPPED = 'stopped'
const STOP_FAILED = 'Could not stop this errand. Try again.'

interface ObservedErrand {
  open: boolean
  state: string
  time?: string
}

interface ErrandCardProps {
  title: string
  settingUp?: boolean
  /** A tool result has neither this nor `onStop`: the card then shows the title alone. */
  observed?: ObservedErrand
  onStop?: () => Promise<'stopped' | 'failed'>
}

const sentence = (words: string) => words.charAt(0).toUpperCase() + words.slice(1)

/**
 * With `settingUp`, the state "waiting to start" and the time "2 min" give "Setting up your
 * computer · 2 min".
 */
function stateLine({ open, state, time }: ObservedErrand, settingUp: boolean, isStopped: boolean): string {
  // The observed state can lag behind a successful stop, so "Stopped" covers it for as long as it
  // still says open.
  if (isStopped && open) return sentence(STOPPED)
  const words = sentence(settingUp && state === WAITING ? SETTING_UP : state)
  return time && !isStopped ? `${words} · ${time}` : words
}

/** Work that runs on the assistant's own computer. */
export function ErrandCard({ title, settingUp = false, observed, onStop }: ErrandCardProps) {
  const [stop, setStop] = useState<'idle' | 'stopping' | 'stopped' | 'failed'>('idle')
  const handleStop = async () => {
    setStop('stopping')
    // A rejection becomes undefined and then "failed", so the button never stays stuck in
    // "stopping".
    const outcome = await onStop?.().catch(() => undefined)
    setStop(outcome ?? 'failed')
  }
  // Stays after a failed stop, so that the user can try again.
  const stopButton = observed?.open && onStop && stop !== 'stopped' && (
    <QuietButton disabled={stop === 'stopping'} onClick={handleStop}>
      Stop
    </QuietButton>
  )
  return (
    <ChatActionCard eyebrow={ERRAND} title={title} status={ERRAND} footer={stopButton}>
      <div>
        <p>{title}</p>
        {observed && <MutedLine>{stateLine(observed, settingUp, stop === 'stopped')}</MutedLine>}
        {stopButton && stop === 'failed' && <CardError>{STOP_FAILED}</CardError>}
      </div>
    </ChatActionCard>
  )
}
