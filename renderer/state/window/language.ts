/** The page keeps one language from its start on. Another one means loading the page again. */

import { fieldsOf, jsonIn } from '../../../shared/basics/values'
import type { LanguageSetting } from '../../../shared/settings/settings'
import { getLanguage, localeTag, resolveLanguage, setLanguage } from '../../../shared/texts/translate'
import { flushConversationSaves } from '../conversations/conversation-cache'
import { ipcClient } from '../ipc'
import type { RendererState } from '../renderer-state'
import { getStoreState } from '../renderer-store'
import { flushSettings, updateSettings } from '../settings'

/** Holds what was open while the page loads again in another language. */
const resumeStorageKey = 'tavrin.resume'

/** What was picked for a new chat whose first message is still in the box. */
type Draft = Pick<RendererState, (typeof draftFields)[number]>

const draftFields = [
  'draftModel',
  'draftProject',
  'draftFolders',
  'draftNoMemory',
  'draftPower',
  'draftResearch',
  'draftUltracode',
] as const

export interface OpenBefore {
  currentId?: string | null
  settingsTab?: string | null
  draft?: Draft
}

/** The page was loaded again for another language, under a picture of the window as it was. */
export const veiledStart = sessionStorage.getItem(resumeStorageKey) !== null

/** The page is about to load again, and whoever leaves something for it will find it there. */
export function returnsAtOnce(): boolean {
  return sessionStorage.getItem(resumeStorageKey) !== null
}

export async function startInLanguage(setting: LanguageSetting): Promise<void> {
  await setLanguage(resolveLanguage(setting, navigator.language))
  document.documentElement.lang = localeTag() // decides which face draws quotes, dashes and ellipses
}

function languageNeedsReload(setting: LanguageSetting): boolean {
  return resolveLanguage(setting, navigator.language) !== getLanguage()
}

export async function switchUiLanguage(language: LanguageSetting): Promise<void> {
  updateSettings(settings => ({ ...settings, language }))
  await Promise.all([flushSettings(), flushConversationSaves()])
  if (!languageNeedsReload(language)) return
  await new Promise(resolve => setTimeout(resolve, 280)) // the switch finishes its move
  const state = getStoreState()
  const { currentId, settingsTab, settings } = state
  if (settings?.language !== language) return // whoever changed it again sees to the rest
  const draft = Object.fromEntries(draftFields.map(field => [field, state[field]])) as unknown as Draft
  sessionStorage.setItem(resumeStorageKey, JSON.stringify({ currentId, settingsTab, draft } satisfies OpenBefore))
  await ipcClient.reloadWindow().catch(() => location.reload())
}

/** What was open before the page changed its language; only the first to ask gets it. */
export function takeOpenBefore(): OpenBefore {
  const stored = sessionStorage.getItem(resumeStorageKey)
  sessionStorage.removeItem(resumeStorageKey)
  return fieldsOf(jsonIn(stored ?? ''))
}
