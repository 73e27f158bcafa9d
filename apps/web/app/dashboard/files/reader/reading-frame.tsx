import type { ReactNode } from 'react'
import { FILES_HREF } from '../../navigation/addresses.ts'
import { PageBack } from '../../navigation/page-back.tsx'
import { TopBar } from '../../pieces/top-bar.tsx'

const FILES_BACK_LABEL = 'Files'

/** The top bar and the reading column of a file's page. */
export const ReadingFrame = ({ actions, children }: { actions?: ReactNode; children: ReactNode }) => (
  <div className="flex h-full flex-col">
    <TopBar leading className="justify-between pr-4">
      <PageBack parentHref={FILES_HREF} parentLabel={FILES_BACK_LABEL} />
      <div className="flex gap-0.5">{actions}</div>
    </TopBar>
    <div className="min-h-0 flex-1 overflow-y-auto px-8 [scrollbar-gutter:stable_both-edges]">
      <div className="mx-auto max-w-[680px] pt-12 pb-20">{children}</div>
    </div>
  </div>
)
