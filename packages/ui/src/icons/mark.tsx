import type { SVGProps } from 'react'

/** The product mark: a large disc at the lower left and a small one at the upper right. */
export const ZENQO_MARK = {
  viewBox: '0 0 60 72',
  paths: ['M0 48a24 24 0 1 0 48 0a24 24 0 1 0-48 0Z', 'M38 11a11 11 0 1 0 22 0a11 11 0 1 0-22 0Z'],
} as const

/** The mark in the colour of the text around it. */
export function Mark(props: SVGProps<SVGSVGElement>) {
  return (
    <svg viewBox={ZENQO_MARK.viewBox} fill="currentColor" role="img" aria-label="zenqo" {...props}>
      {ZENQO_MARK.paths.map(path => (
        <path key={path} d={path} />
      ))}
    </svg>
  )
}
