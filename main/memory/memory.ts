import type { LearnJob, LearnResult, TidyRequest, TidyResult } from '../../shared/memory'
import { isLocalServer } from '../../shared/models/endpoints'
import type { ToolResult } from '../../shared/tools/tool'
import type { ToolRun } from '../chat'
import { completeOnce, findProvider, type OneShotServices } from '../models'
import type { Program } from '../shell'
import { MemoryStore } from './files/memory-store'
import { ChatSearch } from './search/chat-search'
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

  runTool({ name, args }: ToolRun, convId: string | undefined, signal: AbortSignal): Promise<ToolResult> {
    const convTitle = this.program.conversations.listConversations().find(({ id }) => id === convId)?.title
    const { store, chats } = this
    return runMemoryTool(name, args, { store, chats, origin: { by: 'model', convId, convTitle }, signal })
  }

  learn(job: LearnJob): Promise<LearnResult> {
    return learnMemory(this.store, this.models, job, this.program.settings.current.memory.sensitive)
  }

  tidy(request: TidyRequest): Promise<TidyResult> {
    return tidyMemoryFiles(this.store, this.models, request)
  }
}
