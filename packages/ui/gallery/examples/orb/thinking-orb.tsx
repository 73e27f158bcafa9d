/*
 * Shows the orb in the states that LABELS knows, at three sizes, and then with options changed.
 */
import { LABELS, type OrbState } from '../../../src/orb/orb-state.ts'
import { ThinkingOrb } from '../../../src/orb/thinking-orb.tsx'
import { Row } from '../../layout.tsx'

/**
 * Object.keys returns string[], so the cast restores the type; it holds as long as LABELS has no
 * keys but states.
 */
const STATES = Object.keys(LABELS) as OrbState[]

/**
 * The text below names the state, so the three orbs are hidden from assistive technology.
 */
export const States = () => (
  <ul className="grid grid-cols-5 gap-6">
    {STATES.map(state => (
      <li key={state} className="flex flex-col items-center gap-3 text-xs text-ink-3">
        <div className="flex items-center gap-3">
          <ThinkingOrb state={state} size={64} aria-hidden="true" />
          <div className="flex flex-col items-center gap-2">
            <ThinkingOrb state={state} size={32} aria-hidden="true" />
            <ThinkingOrb state={state} size={20} aria-hidden="true" />
          </div>
        </div>
        {LABELS[state]}
      </li>
    ))}
  </ul>
)

/**
 * No text stands beside these orbs, so each needs an aria-label.
 */
export const Variations = () => (
  <Row>
    <ThinkingOrb paused aria-label="Paused" />
    <ThinkingOrb color="#359b75" aria-label="Tinted" />
    <ThinkingOrb dots={0.4} dotSize={1.8} aria-label="Few large dots" />
    <ThinkingOrb speed={3} aria-label="Fast" />
  </Row>
)
