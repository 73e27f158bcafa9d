/*
 * Finds out whether the current host can link WhatsApp and checks what its bridge hands back.
 * Answers are parsed before use, and one that does not fit becomes null, so callers have a single
 * empty case to handle.
 */
import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { DesktopWhatsAppState, PairingCodeResult, PairingPhone } from '@zenqo/contracts/whatsapp/session-state.ts'

/**
 * A desktop app that lacks even one of these counts as `outdated_mac`. The pairing-code method is
 * left out because linking works without it; `pairingCodeRequester` then returns null.
 */
const REQUIRED = ['whatsappGetState', 'whatsappConnect', 'whatsappDisconnect', 'onWhatsAppState'] as const

export type WhatsAppBridge = Pick<ZenqoDesktop, (typeof REQUIRED)[number]> &
  Partial<Pick<ZenqoDesktop, 'whatsappRequestPairingCode'>>

export function desktopWhatsAppHost(): { kind: 'mac'; bridge: WhatsAppBridge } | { kind: 'outdated_mac' | 'browser' } {
  const bridge = globalThis.zenqoDesktop
  if (!bridge) return { kind: 'browser' }
  return REQUIRED.every(name => typeof bridge[name] === 'function') ? { kind: 'mac', bridge } : { kind: 'outdated_mac' }
}

export const parseDesktopWhatsAppState = (value: unknown) => DesktopWhatsAppState.safeParse(value).data ?? null

export const isPairingPhone = (value: unknown): value is string => PairingPhone.safeParse(value).success

/** Resolves to null when no code can be had, for whatever reason. */
export type RequestPairingCode = (phone: string) => Promise<string | null>

export function pairingCodeRequester({ whatsappRequestPairingCode }: WhatsAppBridge): RequestPairingCode | null {
  if (!whatsappRequestPairingCode) return null
  return async phone => {
    // A rejected call, a malformed answer and a refusal all end as null: `catch` takes the first,
    // the parse the second and the `ok` check the third.
    const result = PairingCodeResult.safeParse(await whatsappRequestPairingCode(phone).catch(() => null)).data
    return result?.ok ? result.code : null
  }
}
