/*
 * Types the update channels; `updateState`, `updateCheck` and `onUpdateChanged` all carry a whole
 * `UpdateState`, so a page can handle them alike.
 */
import type { UpdateState } from '../updates'
import { ask, tell } from './row'

export const updateRequests = {
  updateState: ask<[], UpdateState>('update:state'),
  updateCheck: ask<[], UpdateState>('update:check'),
  updateInstall: ask<[], { ok: boolean; error?: string }>('update:install'),
  updatePage: ask<[], void>('update:page'),
  updateSeen: ask<[], void>('update:seen'),
}

export const updateNews = {
  onUpdateChanged: tell<UpdateState>('update:changed'),
}
