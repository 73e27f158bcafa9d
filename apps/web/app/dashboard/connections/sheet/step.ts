import type { ReactNode } from 'react'
import type { ConsentKind } from '../kinds.ts'

export interface ConfirmStep {
  kind: 'confirm'
  title: string
  message: string
  /** Of the danger button. */
  label: string
  tone?: 'fill' | 'tint' | undefined
  onConfirm(): Promise<boolean>
}

export type ConnectionSheetStep =
  | { kind: 'consent' | 'waiting'; id: ConsentKind }
  | { kind: 'error'; id: ConsentKind; message: string }
  | { kind: 'mcp' }
  | ConfirmStep
  | { kind: 'imessage'; initialPhone: string | null; onLinked(): void }
  | { kind: 'linkedin-browser'; body: ReactNode }
  | { kind: 'custom'; title: string; body: ReactNode }
