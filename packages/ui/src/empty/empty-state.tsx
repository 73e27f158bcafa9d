/*
 * Shows a title, and where there is room an icon, a text and actions, in place of missing content.
 * The message variant has a fixed layout; the others measure their own box and block, let
 * `emptyStateGeometry` choose a form from those sizes, and render a dash, a lone icon, one line or
 * the full block. A resize is measured again and can change the form. The variant decides the
 * words, the scope and the measures decide how many of them are shown.
 */
import { useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { Button } from '../buttons/button.tsx'
import type { Glyph } from '../icons/glyph.ts'
import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { cn } from '../styles/class-names.ts'
import { emptyStateGeometry, type EmptyCause, type EmptyScope } from './empty-state-geometry.ts'

/**
 * The variant decides which other props exist, so the helpers below must check it before they read
 * a title, query or status.
 */
type SurfaceProps = { scope?: EmptyScope; className?: string } & (
  | { variant: 'idle'; icon?: Glyph; title: string; body?: ReactNode }
  | { variant: 'action'; icon?: Glyph; title: string; body?: ReactNode; action: ReactNode }
  | { variant: 'filter'; icon?: Glyph; title: string }
  | { variant: 'search'; icon?: Glyph; query: string; onClear?: () => void }
  | { variant: 'pending'; status: string }
)
type EmptyStateProps = SurfaceProps | { variant: 'message'; icon: Glyph; message: ReactNode; className?: string }

const GLYPH_SIZE = 26
const Unlinked = SEMANTIC_ICONS['status.unlinked']
const Loading = SEMANTIC_ICONS['status.loading']
const COPY = { clear: 'Clear search', noResults: (query: string) => `No results for «${query}»` }

/** Says that there is nothing to show, and why, in whatever room it gets. */
export const EmptyState = (props: EmptyStateProps) =>
  props.variant === 'message' ? <EmptyMessage {...props} /> : <EmptyStateSurface {...props} />

const EmptyMessage = ({ icon: Icon, message, className }: Extract<EmptyStateProps, { variant: 'message' }>) => (
  <div data-empty="message" className={cn('max-w-[420px] text-left', className)}>
    <Icon aria-hidden="true" size={GLYPH_SIZE} className="mb-5 text-ink-5" />
    <p className="text-body leading-normal text-ink-2">{message}</p>
  </div>
)

function EmptyStateSurface(props: SurfaceProps) {
  const { variant, scope = 'surface', className } = props
  const surface = useRef<HTMLDivElement>(null)
  const block = useRef<HTMLDivElement>(null)
  // All three are 0 in the very first render, which the geometry takes as not known yet. The
  // layout effect replaces them before the browser paints.
  const [width, height, blockHeight] = useMeasures(surface, block)
  // The scope goes before the variant: an object counts as unavailable even when the variant is a
  // search.
  const cause: EmptyCause =
    scope === 'object' ? 'unavailable' : variant === 'filter' || variant === 'search' ? 'filtered' : 'empty'
  const { cell, compact, row, level, title, top, gutter } = emptyStateGeometry(width, height, blockHeight, cause, scope)
  const isObject = scope === 'object'

  // Both refs sit on elements that are there in each form, since the observer is attached to them
  // once. The block lies inside the padded element, so its height leaves out `top`, which is
  // computed from it; measuring the padding too would feed the result back into itself.
  return (
    <div
      ref={surface}
      data-empty={variant}
      data-empty-scope={scope}
      data-empty-anchor={cause}
      className={cn('size-full overflow-auto', className)}
      style={{ paddingInline: compact || isObject ? 0 : gutter }}
    >
      <div style={{ paddingTop: top, paddingBottom: compact ? 0 : 24 }}>
        <div
          ref={block}
          className={cn(
            isObject ? 'flex justify-center' : 'max-w-[46ch] text-left',
            variant === 'search' && !compact && 'flex flex-wrap items-center gap-2',
          )}
        >
          {cell ? (
            <span className="text-[13px] text-ink-4">—</span>
          ) : isObject ? (
            <Unlinked aria-hidden="true" size={GLYPH_SIZE} className="text-ink-5" />
          ) : (
            <>
              {!row && !compact && <StateIcon {...props} />}
              {row || compact ? (
                <p className="leading-normal text-ink-3" style={{ fontSize: title }}>
                  {titleOf(props)}
                </p>
              ) : (
                <h3 className={level === 'page' ? 'page-title' : 'type-title-3'}>{titleOf(props)}</h3>
              )}
              {!compact && <Rest {...props} />}
            </>
          )}
        </div>
      </div>
    </div>
  )
}

/** What stands under the title when there is room. */
function Rest(props: SurfaceProps) {
  // A search gets its button only when the caller can clear it. The filter and pending variants
  // have nothing here, and a body is optional for the other two.
  const { variant } = props
  if (variant === 'search') {
    return props.onClear ? (
      <Button variant="tertiary" onClick={props.onClear}>
        {COPY.clear}
      </Button>
    ) : null
  }
  if (variant !== 'idle' && variant !== 'action') return null
  return (
    <>
      {props.body && <div className="mt-3.5 text-[14.5px] leading-[1.62] text-ink-3">{props.body}</div>}
      {variant === 'action' && <div className="mt-6 flex flex-wrap gap-2">{props.action}</div>}
    </>
  )
}

function titleOf(props: SurfaceProps): string {
  if (props.variant === 'pending') return props.status
  return props.variant === 'search' ? COPY.noResults(props.query) : props.title
}

function StateIcon(props: SurfaceProps) {
  const iconProps = { 'aria-hidden': true, size: GLYPH_SIZE, className: 'mb-5 text-ink-5' } as const
  // A pending state has no icon of its own, so it gets the loading one, which stands still for
  // users who prefer reduced motion.
  if (props.variant === 'pending') {
    return <Loading {...iconProps} className={cn(iconProps.className, 'animate-spin reduced-motion:animate-none')} />
  }
  return props.icon && <props.icon {...iconProps} />
}

type Box = React.RefObject<HTMLDivElement | null>

/** Width and height of the surface and height of its block, known before the first paint. */
function useMeasures(surface: Box, block: Box): readonly [number, number, number] {
  const [measures, setMeasures] = useState<readonly [number, number, number]>([0, 0, 0])
  useLayoutEffect(() => {
    // Layout effects run after React has set the refs, and both elements are rendered
    // unconditionally, so neither is null.
    const outer = surface.current!
    const inner = block.current!
    const measure = () => {
      // `clientWidth` includes the padding, so a change of the gutter, itself chosen by width,
      // does not alter the measured width.
      const next = [outer.clientWidth, outer.clientHeight, inner.offsetHeight] as const
      // Returning the previous array when no number has changed lets React skip the render; a new
      // array with equal numbers would count as a change.
      setMeasures(last => (last.every((value, place) => value === next[place]) ? last : next))
    }
    // The observer first reports only after layout, so this direct call is what gives the sizes in
    // time for the first paint.
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(outer)
    // The block can grow while the surface stays the same, for example when its text changes, and
    // its height moves `top`.
    observer.observe(inner)
    return () => observer.disconnect()
  }, [surface, block])
  return measures
}
