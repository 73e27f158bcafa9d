/*
 * Places the settings navigation above or beside one scrolling column, with a save bar below the
 * column while the controller reports unsaved edits. The column holds the tab panel that the
 * navigation's tabs point at, joined to them by a generated id and named by the page heading. When
 * the title changes, an effect takes the column back to the top and may move the focus to the
 * heading.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { LumaSpin } from '@zenqo/ui/loading/luma-spin.tsx'
import { useEffect, useId, useRef, type ReactNode } from 'react'
import type { SaveController } from './save-controller.tsx'
import { SettingsNav, type SettingsNavProps } from './settings-nav.tsx'

const COPY = { unsaved: 'Unsaved changes', discard: 'Discard', save: 'Save' }

/** The Get Started view brings its own heading. */
const GET_STARTED_LAYOUT = 'group-has-[[data-active-panel]_[data-get-started]]/settings:sr-only'

export interface SettingsLayoutProps extends Pick<SettingsNavProps, 'items' | 'activeId' | 'onSelect'> {
  title: string
  back: ReactNode
  controller: SaveController | null
  children: ReactNode
}

export function SettingsLayout({ title, back, controller, children, ...nav }: SettingsLayoutProps) {
  const [panelId, headingId] = [useId(), useId()]
  const navigation = useRef<HTMLElement>(null)
  const scroller = useRef<HTMLDivElement>(null)
  const heading = useRef<HTMLHeadingElement>(null)
  // Holds the title that was last handled. It starts as the first title, so the effect does
  // nothing on mount and opening the settings doesn't pull the focus to the heading.
  const shownTitle = useRef(title)
  useEffect(() => {
    if (shownTitle.current === title) return
    shownTitle.current = title
    scroller.current?.scrollTo(0, 0)
    // Focus inside the navigation stays there, so a user who walks the tabs with the arrow keys
    // can go on. Otherwise it moves to the new heading, as the link that led here may be gone.
    // `preventScroll` leaves the scroll position to the line above.
    if (!navigation.current?.contains(document.activeElement)) heading.current?.focus({ preventScroll: true })
  }, [title])

  return (
    <div className="@container min-h-0 flex-1">
      <div className="flex h-full flex-col @xl:flex-row">
        <SettingsNav
          {...nav}
          ref={navigation}
          panelId={panelId}
          className="max-h-48 shrink-0 overflow-y-auto border-b border-hairline p-3.5 @xl:max-h-none @xl:w-59 @xl:border-r @xl:border-b-0 @xl:pt-9"
        />
        <div className="flex min-h-0 min-w-0 flex-1 flex-col">
          <div
            ref={scroller}
            className="relative min-h-0 flex-1 overflow-y-auto px-8 [scrollbar-gutter:stable_both-edges]"
          >
            <div className="group/settings mx-auto max-w-130 pt-8 pb-12">
              <header className={`mb-7 flex flex-col items-start gap-4 ${GET_STARTED_LAYOUT}`}>
                {back}
                <h1 ref={heading} id={headingId} tabIndex={-1} className="page-title px-1 outline-hidden">
                  {title}
                </h1>
              </header>
              <div id={panelId} role="tabpanel" aria-labelledby={headingId}>
                {children}
              </div>
            </div>
          </div>
          {controller?.isDirty && <SaveBar {...controller} />}
        </div>
      </div>
    </div>
  )
}

/**
 * Both buttons are disabled while a save runs, so neither a second save nor a discard can start
 * from here before it ends.
 */
const SaveBar = ({ saving, save, discard }: SaveController) => (
  <div aria-busy={saving} className="border-t border-hairline px-8 py-3">
    <div className="mx-auto flex max-w-130 items-center gap-2">
      <p className="type-secondary flex-1 px-1 text-ink-3">{COPY.unsaved}</p>
      <Button variant="tertiary" disabled={saving} onClick={discard}>
        {COPY.discard}
      </Button>
      <Button variant="secondary" disabled={saving} onClick={save}>
        {saving && <LumaSpin size={14} />}
        {COPY.save}
      </Button>
    </div>
  </div>
)
