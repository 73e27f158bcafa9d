import { useEffectEvent, useLayoutEffect, useState, type RefObject } from 'react'

interface Capsule {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

/**
 * Where the selected one of a group's elements lies in the group, measured before the page paints and again when
 * one of them changes size. None while there is nothing to measure.
 */
export function useSelectionCapsule(
  group: RefObject<HTMLElement | null>,
  selected: () => HTMLElement | null | undefined,
): Capsule | null {
  const [capsule, setCapsule] = useState<Capsule | null>(null)

  const measure = useEffectEvent(() => {
    const next = capsuleOf(selected())
    setCapsule(current => (isSame(current, next) ? current : next))
  })

  // Only a page that is laid out can be measured.
  // oxlint-disable-next-line react/set-state-in-effect
  useLayoutEffect(() => measure())

  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => measure())
    for (const element of [group.current, ...(group.current?.children ?? [])]) if (element) observer.observe(element)
    return () => observer.disconnect()
  }, [group])

  return capsule
}

const capsuleOf = (element: HTMLElement | null | undefined): Capsule | null =>
  element && element.offsetWidth > 0
    ? { left: element.offsetLeft, top: element.offsetTop, width: element.offsetWidth, height: element.offsetHeight }
    : null

const isSame = (a: Capsule | null, b: Capsule | null) =>
  a?.left === b?.left && a?.top === b?.top && a?.width === b?.width && a?.height === b?.height
