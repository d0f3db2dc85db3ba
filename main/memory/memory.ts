import type { ChatRequest } from '../../shared/chat/chat'
import { allMessages } from '../../shared/chat/conversation'
import type { LearnJob, LearnResult, TidyRequest, TidyResult } from '../../shared/memory'
import { isLocalServer } from '../../shared/models/endpoints'
import type { Settings } from '../../shared/settings/settings'
import type { ToolResult } from '../../shared/tools/tool'
import type { ToolRun, Turn } from '../chat'
import { asksHere, completeOnce, findProvider, type OneShotServices } from '../models'
import type { Program } from '../shell'
import { MemoryStore } from './files/memory-store'
import { ChatSearch } from './search/chat-search'
import type { Limits } from './search/search-chats'
import type { MemoryBlockOptions } from './turn/block-options'
import { memoryPromptBlock } from './turn/memory-block'
import { runMemoryTool } from './turn/run-memory-tool'
import { learnMemory } from './upkeep/learn-memory'
import type { MemoryModels } from './upkeep/memory-models'
import { tidyMemoryFiles } from './upkeep/tidy-memory'

/** The area's parts, joined to the running program. */
export class Memory {
  readonly store: MemoryStore
  private readonly program: Program
  private readonly chats: ChatSearch
  private readonly models: MemoryModels

  constructor(services: OneShotServices & { program: Program }) {
    const { dataDir, conversations, settings } = services.program
    this.program = services.program
    this.store = new MemoryStore(dataDir)
    this.chats = new ChatSearch(conversations)
    this.models = {
      ask: request => completeOnce({ ...request, kind: 'memory' }, services),
      isLocal: ({ baseURL, providerId }) =>
        isLocalServer(baseURL, findProvider(settings.current.providers, providerId, baseURL)?.preset),
    }
  }

  block(options: MemoryBlockOptions): string {
    return memoryPromptBlock(this.store, options)
  }

  /** Null where the user has said no since the model was asked. */
  async runTool({ name, args }: ToolRun, { request, signal }: Turn): Promise<ToolResult | null> {
    const { convId, target } = request
    if (!this.mayRemember(convId, target?.variantId)) return null
    const { conversations, settings } = this.program
    const convTitle = conversations.listConversations().find(({ id }) => id === convId)?.title
    const { store, chats } = this
    const limits = limitsOf(settings.current, request)
    return runMemoryTool(name, args, { store, chats, origin: { by: 'model', convId, convTitle }, limits, signal })
  }

  learn(job: LearnJob): Promise<LearnResult> {
    const { sensitive } = this.program.settings.current.memory
    return learnMemory(this.store, this.models, job, { sensitive, mayRemember: () => this.mayRemember(job.convId) })
  }

  /**
   * Whether memory may hear of a conversation, and of what is said for one of its answers, at this moment: whoever writes
   * something down asks right before. One that was deleted is a no, one that isn't saved yet is none.
   */
  private mayRemember(convId = '', answer?: string): boolean {
    const { conversations, settings } = this.program
    if (!settings.current.memory.enabled || conversations.isDeleted(convId)) return false
    const conversation = conversations.getConversation(convId)
    if (!conversation || !answer) return !conversation?.noMemory
    const variants = allMessages(conversation.messages).flatMap(one => (one.role === 'assistant' ? one.variants : []))
    return !conversation.noMemory && variants.find(({ id }) => id === answer)?.memory !== false
  }

  tidy(request: TidyRequest): Promise<TidyResult> {
    return tidyMemoryFiles(this.store, this.models, request)
  }
}

/** What the model that a request goes to may know of other conversations. */
function limitsOf({ providers, memory }: Settings, request: ChatRequest): Limits {
  const services = asksHere(providers, request)
    ? null
    : providers.map(({ id, name, baseURL, preset, models }) => ({ id, name, baseURL, preset, models }))
  return { wasOn: memory.wasOn, services }
}
