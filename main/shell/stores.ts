/*
 * Prepares the data folder and opens the four stores on it, handed out together as one object.
 */
import { chmodSync, mkdirSync } from 'node:fs'
import { AttachmentStore } from './attachment-store'
import { ConversationStore } from './conversation-store'
import { SettingsStore } from './settings-store'
import { UsageStore } from './usage-store'

/** The user's data, each kind with its one owner. */
export interface Stores {
  dataDir: string
  settings: SettingsStore
  attachments: AttachmentStore
  conversations: ConversationStore
  usage: UsageStore
}

export function openStores(dataDir: string): Stores {
  mkdirSync(dataDir, { recursive: true, mode: 0o700 })
  // The mode given to mkdir counts only for a folder it creates; one that exists needs this call.
  chmodSync(dataDir, 0o700) // earlier versions let others look in
  // Made first, because the conversation store must share the very instance that is returned.
  const attachments = new AttachmentStore(dataDir)
  return {
    dataDir,
    settings: new SettingsStore(dataDir),
    attachments,
    conversations: new ConversationStore(dataDir, attachments),
    usage: new UsageStore(dataDir),
  }
}
