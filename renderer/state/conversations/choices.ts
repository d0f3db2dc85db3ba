/**
 * What the user picks beside the message box: model, folders, power mode and the like. It is picked for the open
 * conversation, or else for the draft of a new one, and read the same way.
 */

import { jsonIn, listOf } from '../../../shared/basics/values'
import { activeVariant, type Conversation, type Message } from '../../../shared/chat/conversation'
import type { ContextUsage } from '../../../shared/chat/turn-events'
import { resolveModelChoice } from '../../../shared/models/model-choice'
import type { ModelChoice, ModelRef } from '../../../shared/models/providers'
import { effectivePowerMode, type PowerMode } from '../../../shared/settings/power'
import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../ipc'
import { forgetLearning, quietMs, scheduleLearning } from '../memory/learn-timers'
import { keepNotes } from '../memory/memory-notes'
import { openSettings } from '../panels'
import { without } from '../records'
import type { RendererState } from '../renderer-state'
import { getStoreState, setStoreState } from '../renderer-store'
import { updateSettings } from '../settings'
import { showToast } from '../toasts'
import { updateConversation } from './conversation-cache'

export function currentConversation(state: RendererState): Conversation | undefined {
  return state.currentId === null ? undefined : state.cache[state.currentId]
}

export function currentModelRef(state: RendererState): ModelRef | null {
  return currentConversation(state)?.modelRef ?? state.draftModel ?? state.settings?.defaultModel ?? null
}

/** The model that is to answer now. Without any, the user is led to where one can be added. */
export function modelToAsk(modelRef: ModelRef | null | undefined): ModelChoice | undefined {
  const { settings } = getStoreState()
  const choice = settings ? resolveModelChoice(settings, modelRef) : undefined
  if (!choice) {
    showToast(translate('请先添加一个模型服务'))
    openSettings('providers')
  }
  return choice
}

/** New conversations will start with this model too. */
export function chooseModel(modelRef: ModelRef): void {
  choose(conversation => ({ ...conversation, modelRef }), { draftModel: modelRef }, 'later')
  updateSettings(settings => ({ ...settings, defaultModel: modelRef }))
}

/** The open folders that are still allowed. Makes a new list each time: not for `useStore`. */
export function currentFolders(state: RendererState): string[] {
  return allowedOf(currentConversation(state)?.folders ?? state.draftFolders, state)
}

/** `id`: the conversation they are for, or null for the draft. */
export function setCurrentFolders(folders: string[], id = getStoreState().currentId): void {
  if (id !== null) {
    updateConversation(id, conversation => ({ ...conversation, folders }), { save: 'now' })
    ipcClient.chatFolders(id, folders).catch(() => {}) // its file has them too
    return
  }
  setStoreState(() => ({ draftFolders: folders }))
  if (getStoreState().draftProject === null) storeDraftFolders(folders)
}

export function allowedOf(folders: string[], { settings }: Pick<RendererState, 'settings'>): string[] {
  return folders.filter(folder => settings?.workspace.folders.includes(folder))
}

const draftFoldersKey = 'zivel.folders'

/** The folders that the last new chat outside a project had open. */
export function storedDraftFolders(): string[] {
  return listOf(jsonIn(localStorage.getItem(draftFoldersKey) ?? '')).filter(folder => typeof folder === 'string')
}

export function storeDraftFolders(folders: string[]): void {
  localStorage.setItem(draftFoldersKey, JSON.stringify(folders))
}

/** The chosen power mode. Null: the default of the model's service applies. */
export function currentPowerMode(state: RendererState): PowerMode | null {
  const conversation = currentConversation(state)
  return conversation ? (conversation.power ?? null) : state.draftPower
}

/** The default is not stored, so that it can still be changed for all conversations at once. */
export function setPowerMode(mode: PowerMode): void {
  const state = getStoreState()
  if (!state.settings) return
  const provider = resolveModelChoice(state.settings, currentModelRef(state))?.provider
  const own = mode === effectivePowerMode(state.settings, undefined, provider) ? undefined : mode
  choose(conversation => withOptional(conversation, 'power', own), { draftPower: own ?? null })
}

export function isResearchOn(state: RendererState): boolean {
  const conversation = currentConversation(state)
  return conversation ? conversation.research === true : state.draftResearch
}

export function setResearch(on: boolean): void {
  choose(conversation => withOptional(conversation, 'research', on || undefined), { draftResearch: on })
}

/** Work can be given to workflows. */
export function hasWorkflows({ settings }: Pick<RendererState, 'settings'>): boolean {
  return settings?.agents?.workflows !== false
}

/** Whether a new conversation starts in ultracode. Without workflows its switch is hidden, so it must not. */
export function defaultUltracode(state: Pick<RendererState, 'settings'>): boolean {
  return hasWorkflows(state) && state.settings?.agents?.ultracode === true
}

export function isUltracodeOn(state: RendererState): boolean {
  const conversation = currentConversation(state)
  return conversation ? conversation.ultracode === true : state.draftUltracode
}

export function setUltracode(on: boolean): void {
  choose(conversation => withOptional(conversation, 'ultracode', on || undefined), { draftUltracode: on })
}

export function isIncognito(state: RendererState): boolean {
  const conversation = currentConversation(state)
  return conversation ? conversation.noMemory === true : state.draftNoMemory
}

export function setNoMemory(on: boolean): void {
  const { currentId, settings } = getStoreState()
  const noted = (conversation: Conversation) => (settings ? keepNotes(conversation, settings, !on) : conversation)
  choose(conversation => withOptional(noted(conversation), 'noMemory', on || undefined), { draftNoMemory: on })
  if (currentId === null) return
  if (on) forgetLearning(currentId)
  else scheduleLearning(currentId, quietMs()) // what was said before may still wait
}

/** How full the model's window was after the newest answer that says so. */
export function lastContextInfo(state: RendererState): ContextUsage | null {
  return contextOf(currentConversation(state)?.messages ?? [])
}

export function contextOf(messages: readonly Message[]): ContextUsage | null {
  for (const message of messages.toReversed()) {
    const context = message.role === 'assistant' && activeVariant(message)?.context
    if (context) return context
  }
  return null
}

function choose(
  change: (conversation: Conversation) => Conversation,
  draft: Partial<RendererState>,
  save: 'now' | 'later' = 'now',
): void {
  const conversation = currentConversation(getStoreState())
  if (conversation) updateConversation(conversation.id, change, { save })
  else setStoreState(() => draft)
}

type OptionalKey = 'power' | 'research' | 'ultracode' | 'noMemory'

/** Sets a field, or leaves it out of the record. */
function withOptional<Key extends OptionalKey>(
  conversation: Conversation,
  key: Key,
  value: Conversation[Key],
): Conversation {
  return value === undefined ? without(conversation, key) : { ...conversation, [key]: value }
}
