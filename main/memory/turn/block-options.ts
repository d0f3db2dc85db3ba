import type { MemorySettings } from '../../../shared/settings/settings'

export interface MemoryBlockOptions {
  /** Characters of the files' text. */
  budget: number
  /** The model can view and edit memory itself. */
  tools: boolean
  /** The model can search earlier chats. */
  search: boolean
  /** The model may note health, faith and the like unasked. */
  sensitive: boolean
  /** What the user asks. */
  query: string
}

/** A model on this computer has little room, and is easily confused by tools. */
export function blockOptionsFor(settings: MemorySettings, isLocal: boolean, query: string): MemoryBlockOptions {
  const tools = settings.tools === 'on' || (settings.tools !== 'off' && !isLocal)
  const search = tools && settings.searchChats
  return { budget: isLocal ? 1000 : 6000, tools, search, sensitive: settings.sensitive, query }
}
