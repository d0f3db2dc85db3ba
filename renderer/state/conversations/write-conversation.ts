import { type Conversation, conversationSummaryOf } from '../../../shared/conversation'
import { ipcClient } from '../ipc'

/** Receiving and writing much more in one go would hold up the main process, and every window with it. */
const pieceSize = 512 * 1024

/** Hands a conversation to the main process. All is sent before this returns, so saves keep their order. */
export async function writeConversation(conversation: Conversation): Promise<void> {
  const json = JSON.stringify(conversation)
  await (json.length <= pieceSize ? ipcClient.saveConv(conversation) : writeInPieces(conversation, json))
}

function writeInPieces(conversation: Conversation, json: string): Promise<unknown> {
  const bytes = new TextEncoder().encode(json)
  const sent = Array.from({ length: Math.ceil(bytes.length / pieceSize) }, (_, index) =>
    ipcClient.sendConvPiece(index, bytes.subarray(index * pieceSize, (index + 1) * pieceSize)),
  )
  return Promise.all([...sent, ipcClient.saveConvPieces(conversationSummaryOf(conversation), sent.length)])
}
