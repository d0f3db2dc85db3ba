import { ask, tell } from './row'

export const updateRequests = {
  updateState: ask('update:state', null),
  updateCheck: ask('update:check'),
  updateInstall: ask('update:install'),
  updatePage: ask('update:page'),
  updateSeen: ask('update:seen'),
}

export const updateNews = {
  onUpdateChanged: tell('update:changed'),
}
