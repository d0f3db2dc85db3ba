/** Runs inside foreign pages, unseen by their own scripts. It only looks and prepares: clicks and keys come from outside. */
import { choose, fill, find, prepareType, scroll } from './handle'
import { focused, locate, mark } from './locate'
import type { PageAgent } from './records'
import { snapshot } from './snapshot'

export const agent: PageAgent = { snapshot, locate, prepareType, fill, choose, scroll, find, focused, mark }
