/*
 * Hands out a lazy opener for memory and answers the memory requests that come over the platform's
 * channels. The handlers are registered at once, but the memory module is loaded by the first
 * request or caller that needs it, and the same instance then serves both. Edits made through
 * these requests carry the user as their origin.
 */
import { memoryRequests } from '../../shared/channels/memory'
import type { ChangeOrigin } from '../../shared/memory'
import type { LocalModels } from '../models'
import { answerRequests, type Program } from '../shell'
import type { Memory } from './memory'
import { blockOptionsFor } from './turn/block-options'

/** The area's code and files are read when they are first wanted. */
export type OpenMemory = () => Promise<Memory>

export function setup(program: Program, local: LocalModels): OpenMemory {
  let opened: Promise<Memory> | undefined
  // Keeps the promise rather than the finished instance, so two calls that arrive while the import
  // is still running share one Memory.
  const open = () => (opened ??= import('./memory').then(({ Memory }) => new Memory({ program, local })))
  registerMemoryIpc(program, open)
  return open
}

const user: ChangeOrigin = { by: 'user' }

function registerMemoryIpc({ platform, settings }: Program, open: OpenMemory): void {
  const store = async () => (await open()).store
  answerRequests(platform.channels, memoryRequests, {
    memoryList: async () => (await store()).listing(),
    memorySave: async (_, path, body, description) => (await store()).write(path, body, user, description),
    memoryAdd: async (_, path, text) => (await store()).add(path, text, user),
    memoryDelete: async (_, path) => (await store()).delete(path, user),
    async memoryClear() {
      ;(await store()).clear(user)
      return true as const
    },
    memoryUndo: async (_, id) => (await store()).undo(id, user),
    memoryReveal: async () => platform.shell.openPath((await store()).dir),
    memoryNeedsTidy: async () => (await store()).needsTidy(),
    memoryLastLearn: async () => (await store()).getLastLearn(),
    memoryLearn: async (_, job) => (await open()).learn(job),
    memoryTidy: async (_, request) => (await open()).tidy(request),
    memoryPreview: async (_, local) => (await open()).block(blockOptionsFor(settings.current.memory, local, '')),
  })
}
