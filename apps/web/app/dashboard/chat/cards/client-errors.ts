/*
 * Builds the `ActionError` objects for failures that the client itself detects, from unusable tool
 * results to UI actions that the current view can't carry out. The callers supply the words that
 * vary, and `actionError` adds the version and kind, so these errors have the same shape as any
 * other.
 */
import { toolLabel } from '../../chat-session/tool-errors.ts'
import type { ActionError } from '../../chat-session/turns.ts'

// The action errors that the page makes itself.

const actionError = (fields: Omit<ActionError, 'version' | 'kind'>): ActionError => ({
  version: 1,
  kind: 'action_error',
  ...fields,
})

/**
 * Tool output is untyped, so anything but a string gives the fallback. An empty string is a string
 * and stays empty.
 */
const textOr = (value: unknown, fallback: string) => (typeof value === 'string' ? value : fallback)

export const needsDeviceError = (toolName: string, summary: unknown) =>
  actionError({
    action: toolName,
    title: 'This device cannot complete the LinkedIn read',
    message: textOr(summary, 'Use a device with an active LinkedIn session, then try again.'),
    retry: 'safe',
    code: 'NEEDS_DEVICE',
  })

export const profileRefreshError = (toolName: string, reason: unknown) =>
  actionError({
    action: toolName,
    title: `${toolLabel(toolName)} failed`,
    message: textOr(reason, `${toolLabel(toolName)} ended without usable profile data.`),
    retry: 'safe',
    code: 'PROFILE_HYDRATION_FAILED',
  })

/**
 * The tool did return something, so running it again could repeat its effect: hence "unsafe".
 */
export const unsupportedResultError = (toolName: string, message: string) =>
  actionError({
    action: toolName,
    title: `${toolLabel(toolName)} result unavailable`,
    message,
    retry: 'unsafe',
    code: 'UNSUPPORTED_RESULT',
  })

export const cannotNavigateError = (label: string) =>
  actionError({
    action: 'navigate',
    title: `Could not open ${label}`,
    message: 'Navigation is not available on this surface.',
    retry: 'unsafe',
    code: 'UNSUPPORTED_SURFACE',
  })

export const cannotApplyError = (label: string) =>
  actionError({
    action: 'ui_action',
    title: `Could not apply ${label}`,
    message: 'This view cannot apply that UI action.',
    retry: 'unsafe',
    code: 'UNSUPPORTED_SURFACE',
  })

/**
 * Nothing in it varies, so one object serves every use and must not be changed in place.
 */
export const UI_ACTION_FAILED = actionError({
  action: 'ui_action',
  title: 'View change failed',
  message: 'This chat view could not apply the requested change.',
  retry: 'unsafe',
  code: 'UI_ACTION_FAILED',
})
