/*
 * Answers the pages' requests about conversations and their attachments. Ordinary conversations
 * are saved in one request; long ones arrive as numbered pieces, gathered here until a last
 * request stores them. Saves run under the watch of `trouble`, by conversation id. Files stored or
 * copied for a message are noted as unsent, so that a later start can remove those that were never
 * sent.
 */
import { extname, join } from 'node:path'
import { FileBytes, facts } from '../../../desktop'
import { fileDate } from '../../../shared/basics/format'
import { conversationRequests } from '../../../shared/channels/conversations'
import { filesSentWith } from '../../../shared/chat/stored-files'
import { translate } from '../../../shared/texts/translate'
import { exportConversations, exportedConversations } from '../data/conversations/conversation-export'
import { giveWay } from '../give-way'
import { heicToJpeg } from '../media/heic'
import { sniffMediaExtension } from '../media/probe-media'
import type { Program } from '../program'
import { answerRequests } from './requests'
import type { SaveTrouble } from './save-trouble'
import { tellUser } from './tell-user'

/** No page shows more. */
const largestPhoto = 4096

const jsonFiles = [{ name: 'JSON', extensions: ['json'] }]

export function answerConversations(program: Program, trouble: SaveTrouble): void {
  const { platform, conversations, attachments, unsentFiles, mainWindow } = program
  // Sending pieces and saving them are separate requests, so the list outlives each of them. It
  // holds one conversation at a time.
  const pieces: Uint8Array[] = []
  conversations.onDelete(id => trouble.forget(id))
  answerRequests(platform.channels, conversationRequests, {
    listConvs: () => conversations.listConversations(),
    async getConv(_from, id, whole) {
      // A path is wrapped so that the file's bytes are sent; other content goes as it is. Null
      // means that the conversation is read in the ordinary way below, as it also is when the page
      // asks for the whole.
      const long = whole ? null : conversations.longFile(id)
      if (long !== null) return typeof long === 'string' ? new FileBytes(long) : long
      const conversation = conversations.getConversation(id)
      // Asked only when nothing could be read, so a conversation that simply does not exist brings
      // up no message. The answer does not wait for the user to have seen it.
      const damaged = conversation ? null : conversations.damagedFile(id)
      if (damaged) void tellUser(program, translate('这个对话读不出来'), translate('它的文件已损坏：{0}', damaged))
      await giveWay() // reading a long one takes its time, and so does sending it
      return conversation
    },
    saveConv(_from, conversation) {
      trouble.watch(conversation.id, () => conversations.saveConversation(conversation))
      return true
    },
    sendConvPiece(_from, index, bytes) {
      // Cuts the list at the index before adding, so piece 0 always starts afresh. A skipped piece
      // leaves the list short: 0 and 2 of three give a length of 2, which `saveConvPieces`
      // refuses.
      pieces.splice(index, Infinity, bytes) // a page that crashed may have left some
    },
    async saveConvPieces(_from, entry, count) {
      // Empties the list before anything is checked or awaited, so neither a refused nor a slow
      // save leaves pieces for the next conversation.
      const content = pieces.splice(0)
      if (content.length !== count) throw new Error('incomplete conversation')
      await trouble.watchRunning(entry.id, conversations.saveLongConversation(entry, content))
      return true
    },
    deleteConv(_from, id) {
      conversations.deleteConversation(id)
      return true
    },
    async deleteAll() {
      const deletion = conversations.deleteAll()
      // Quitting waits for a deletion under way. The listener is removed when it ends, also when
      // it fails.
      const off = platform.app.on('quitting', ({ wait }) => wait(deletion))
      await deletion.finally(off)
      return true
    },
    setConvProject(_from, ids, projectId) {
      conversations.setProject(ids, projectId)
      return true
    },
    async branchConv(_from, { convId, before }) {
      const branch = await conversations.branchConversation(convId, before)
      // The branch's attachments have not been sent from it yet, so they are noted like newly
      // added ones.
      if (branch) unsentFiles.note(...filesSentWith({ attachments: branch.atts }))
      return branch
    },
    readPhoto: async (_from, bytes) =>
      (await heicToJpeg(bytes, platform.pictures)) ??
      (await platform.pictures.lighten(bytes, largestPhoto, Number.POSITIVE_INFINITY))?.bytes ??
      null,
    async saveAttachment(_from, name, bytes) {
      // The bytes are looked at only if the name has no extension: 'photo' with bytes recognised
      // as png is stored from the name 'photo.png'. If they are not recognised, the name stays as
      // it is.
      const extension = extname(name) ? '' : sniffMediaExtension(bytes)
      const stored = await attachments.saveAttachment(extension ? `${name}.${extension}` : name, bytes)
      unsentFiles.note(stored)
      return stored
    },
    noteUnsent: (_from, storedNames) => unsentFiles.note(...storedNames),
    deleteAttachment: (_from, storedName) => attachments.deleteAttachment(storedName),
    async exportData() {
      const path = await platform.dialogs.save(mainWindow(), {
        title: translate('导出对话'),
        path: join(facts.downloads, `orva-conversations-${fileDate(Date.now())}.json`),
        filters: jsonFiles,
      })
      return path ? exportConversations(conversations, path) : null
    },
    async importData(_from, beingAnswered) {
      // A cancelled dialog leaves `path` undefined, and the answer is null.
      const [path] = await platform.dialogs.openFiles(mainWindow(), {
        title: translate('导入对话'),
        filters: jsonFiles,
      })
      return path ? conversations.importAll(exportedConversations(path), beingAnswered) : null
    },
    statsSummary: () => conversations.summary(),
  })
}
