import { Mark } from './mark.tsx'
import type { ReactNode } from 'react'

/** The product's tile, with that of what is to be connected at its corner. */
export const ConsentArt = ({ tile }: { tile: ReactNode }) => (
  <div aria-hidden="true" className="relative mt-3 ml-3 size-[76px]">
    <div className="grid size-full place-items-center rounded-[18px] border border-white/10 bg-linear-to-b from-[#2c2c2e] to-[#111112] shadow-raised">
      <Mark className="h-11 w-9 text-white" />
    </div>
    <div className="absolute -top-3 -left-3 size-9 overflow-hidden rounded-[9px] shadow-raised">{tile}</div>
  </div>
)
