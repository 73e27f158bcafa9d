import { useInsertionEffect, useRef, type RefObject } from 'react'

/** Lets what lives longer than one rendering see the latest value. It is there before any layout effect runs. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value)
  useInsertionEffect(() => {
    latest.current = value
  })
  return latest
}
