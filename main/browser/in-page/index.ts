/** Runs inside foreign pages, unseen by their own scripts. It only looks and prepares: clicks and keys come from outside. */
import { choose, fill, find, hasSelection, optionFor, paste, prepareType, roomFor, scroll } from './handle'
import { focused, linksTo, locate, mark, placeToDrop } from './locate'
import type { PageAgent } from './records'
import { snapshot } from './snapshot'

export const agent: PageAgent = {
  snapshot,
  locate,
  linksTo,
  prepareType,
  roomFor,
  paste,
  hasSelection,
  fill,
  optionFor,
  choose,
  scroll,
  find,
  focused,
  placeToDrop,
  mark,
}
