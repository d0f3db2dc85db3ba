import type { Attachment, Conversation, ConversationIndexEntry, ConversationStats } from '../chat/conversation'
import { ask } from './row'

/** A new conversation that goes on from an earlier message, with that message's text and attachments to edit. */
export interface ConversationBranch {
  conv: Conversation
  text: string
  atts: Attachment[]
}

export const conversationRequests = {
  listConvs: ask<[], ConversationIndexEntry[]>('conv:list'),
  /** A long one is answered as its file's bytes, which the page reads itself: `whole` is for one where it can't. */
  getConv: ask<[id: string, whole?: boolean], Conversation | Uint8Array | null>('conv:get'),
  saveConv: ask<[conversation: Conversation], boolean>('conv:save'),
  /** A long one comes as its JSON, which the main process need not read: the pieces in their order, then the request. */
  sendConvPiece: ask<[index: number, bytes: Uint8Array], void>('conv:piece'),
  saveConvPieces: ask<[entry: ConversationIndexEntry, count: number], boolean>('conv:savePieces'),
  deleteConv: ask<[id: string], boolean>('conv:delete'),
  deleteAll: ask<[], boolean>('conv:deleteAll'),
  setConvProject: ask<[ids: string[], projectId?: string | null], boolean>('conv:setProject'),
  branchConv: ask<[place: { convId: string; before: string }], ConversationBranch | null>('conv:branch'),
  /** Answers the stored name. */
  saveAttachment: ask<[name: string, bytes: Uint8Array], string>('attach:save'),
  /** An iPhone's photo as JPEG, which the page can't read itself. Null when it is broken. */
  readPhoto: ask<[bytes: Uint8Array], Uint8Array | null>('attach:photo'),
  /** The messages that had them are taken back, and may come again. */
  noteUnsent: ask<[storedNames: string[]], void>('attach:unsent'),
  deleteAttachment: ask<[storedName: string], void>('attach:delete'),
  /** Export and import answer the number of conversations, or null when the dialog was cancelled. */
  exportData: ask<[], number | null>('data:export'),
  importData: ask<[beingAnswered: string[]], number | null>('data:import'),
  statsSummary: ask<[], ConversationStats>('stats:summary'),
}
