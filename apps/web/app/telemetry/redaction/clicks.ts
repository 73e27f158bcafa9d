import { record } from '@zenqo/contracts/json.ts'
import { clicksCapturedAt } from '../place.ts'
import { redactTelemetryUrl } from './urls.ts'

const MAX_TEXT_LENGTH = 64
const MAX_ELEMENTS = 32
const MAX_CLASSES = 8
const MAX_HEATMAP_POINTS = 500
const HEATMAP_TYPES: unknown[] = ['click']
const NEVER_CAPTURED_TAGS = ['input', 'textarea', 'select', 'option']
const CLICKABLE_TAGS = ['a', 'button']
const TAG_NAME = /^[a-z][a-z0-9-]{0,31}$/
const CLASS_NAME = /^[a-z_][\w-]{0,63}$/i
/** What an address, a link or a number looks like. */
const PERSONAL = /[@:/\\+]|http|www\.|(?:\d\D*){3}/i

/** A label that can't hold an address, a link or a number. */
export function safeText(value: unknown): string | undefined {
  const text = typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : ''
  return text && text.length <= MAX_TEXT_LENGTH && !PERSONAL.test(text) ? text : undefined
}

const isPosition = (value: unknown) => Number.isInteger(value) && Number(value) > 0
const isClassName = (value: unknown) => typeof value === 'string' && CLASS_NAME.test(value)

function scrubElement(value: unknown, isTarget: boolean) {
  const { tag_name, nth_child, nth_of_type, attr__href, classes, $el_text } = record(value) ?? {}
  if (typeof tag_name !== 'string' || !TAG_NAME.test(tag_name)) return undefined
  const text = isTarget && CLICKABLE_TAGS.includes(tag_name) ? safeText($el_text) : undefined
  return {
    tag_name,
    ...(isPosition(nth_child) && { nth_child }),
    ...(isPosition(nth_of_type) && { nth_of_type }),
    ...(typeof attr__href === 'string' && { attr__href: redactTelemetryUrl(attr__href) }),
    ...(Array.isArray(classes) && { classes: classes.filter(isClassName).slice(0, MAX_CLASSES) }),
    ...(text && { $el_text: text }),
  }
}

/** A clicked element with its ancestors. Only a click on a link or a button, outside any field, survives. */
export function scrubAutocaptureElements(chain: unknown) {
  if (!Array.isArray(chain)) return undefined
  const elements = chain.slice(0, MAX_ELEMENTS).map((element, index) => scrubElement(element, index === 0))
  const isSafe = elements.every(element => element && !NEVER_CAPTURED_TAGS.includes(element.tag_name))
  return isSafe && elements.some(element => CLICKABLE_TAGS.includes(element!.tag_name)) ? elements : undefined
}

function scrubPoint(value: unknown) {
  const { x, y, target_fixed, type } = record(value) ?? {}
  const isPoint =
    Number.isFinite(x) && Number.isFinite(y) && typeof target_fixed === 'boolean' && HEATMAP_TYPES.includes(type)
  return isPoint ? [{ x: Math.round(Number(x)), y: Math.round(Number(y)), target_fixed, type }] : []
}

/** Click points by URL, of public pages only. */
export function scrubHeatmapData(data: unknown) {
  const pages: Record<string, object[]> = {}
  let remaining = MAX_HEATMAP_POINTS
  for (const [url, values] of Object.entries(record(data) ?? {})) {
    if (!clicksCapturedAt(url) || !Array.isArray(values)) continue
    const points = values.flatMap(scrubPoint).slice(0, remaining)
    remaining -= points.length
    if (points.length > 0) (pages[redactTelemetryUrl(url)] ??= []).push(...points)
  }
  return remaining < MAX_HEATMAP_POINTS ? pages : undefined
}
