import { extendTailwindMerge } from 'tailwind-merge'
import { typeRoles } from './type-roles.ts'

const mergeClasses = extendTailwindMerge<'type-role'>({
  extend: {
    theme: {
      text: [
        'display',
        'h1',
        'h2',
        'body',
        'display-xs',
        'display-sm',
        'display-md',
        'display-lg',
        'display-xl',
        'display-2xl',
      ],
      radius: ['pill'],
      shadow: ['raised', 'popover'],
    },
    classGroups: {
      'type-role': [{ type: Object.keys(typeRoles) }, 'section-label', 'page-title'],
    },
    conflictingClassGroups: {
      'type-role': ['font-size', 'leading', 'tracking', 'font-weight', 'font-family', 'fvn-normal', 'fvn-spacing'],
    },
  },
})

/** Joins class lists. A later class drops an earlier one that sets the same property, so a caller's classes win. */
export const cn = mergeClasses
