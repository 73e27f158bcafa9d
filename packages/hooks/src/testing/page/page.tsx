/*
 * Puts the entry points on `window`, for callers outside the modules.
 */
import { showActions } from './actions.tsx'
import { showLists } from './lists.tsx'

Object.assign(window, { showActions, showLists })
