import { chmodSync, existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { AttachmentStore } from './attachments/attachment-store'
import { MadeFiles } from './attachments/made-files'
import { UnsentFiles } from './attachments/unsent-files'
import { ConversationStore } from './conversations/conversation-store'
import { AgentRunStore } from './progress/agent-run-store'
import { CheckpointStore } from './progress/checkpoint-store'
import { SettingsStore } from './settings/settings-store'
import { MediaOrderBook } from './usage/media-orders'
import { UsageStore } from './usage/usage-store'
import { finishWrites } from './writing/unfinished-writes'

/** The user's data, each kind with its one owner. */
export interface Stores {
  /** Folder of all of it. */
  dataDir: string
  settings: SettingsStore
  attachments: AttachmentStore
  unsentFiles: UnsentFiles
  madeFiles: MadeFiles
  conversations: ConversationStore
  usage: UsageStore
  mediaOrders: MediaOrderBook
  /** Progress of running turns, and of the sub-agents they started. */
  checkpoints: CheckpointStore
  agentRuns: AgentRunStore
}

export function openStores(dataDir: string): Stores {
  mkdirSync(dataDir, { recursive: true, mode: 0o700 })
  chmodSync(dataDir, 0o700) // earlier versions let others look in
  for (const dir of [dataDir, join(dataDir, 'conversations'), join(dataDir, 'tasks')]) finishWrites(dir)
  const attachments = new AttachmentStore(dataDir)
  const conversations = new ConversationStore(dataDir, attachments)
  const isDeleted = (convId: string) => conversations.isDeleted(convId)
  const checkpoints = new CheckpointStore(dataDir, isDeleted)
  const agentRuns = new AgentRunStore(dataDir, isDeleted)
  const unsentFiles = new UnsentFiles(dataDir, attachments)
  const madeFiles = new MadeFiles(dataDir, attachments, isDeleted)
  const [settings, usage] = [new SettingsStore(dataDir), new UsageStore(dataDir)]
  const mediaOrders = new MediaOrderBook(dataDir)
  usage.forgetTitles(id => !existsSync(join(dataDir, 'conversations', `${id}.json`)))
  conversations.onDelete((id, notIts) => {
    checkpoints.dropConversation(id)
    agentRuns.drop(id)
    madeFiles.drop(id, notIts)
    mediaOrders.drop(id)
    usage.forgetTitles(convId => convId === id)
  })
  return {
    dataDir,
    settings,
    attachments,
    unsentFiles,
    madeFiles,
    conversations,
    usage,
    mediaOrders,
    checkpoints,
    agentRuns,
  }
}
