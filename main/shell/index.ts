export { deleteFile, deleteTree } from '../../desktop/system/delete-files.mjs'
export { AttachmentStore, isChanged, storeFile } from './data/attachments/attachment-store'
export { type NamedFile, namedFilesOf } from './data/conversations/conversation-files'
export { ConversationStore, conversationIdPattern } from './data/conversations/conversation-store'
export { AgentRunStore, type SavedAgentRun } from './data/progress/agent-run-store'
export { fillMissingToolResults } from './data/progress/checkpoint-messages'
export type { TurnCheckpoint } from './data/progress/checkpoint-store'
export { SettingsStore } from './data/settings/settings-store'
export { openStores, type Stores } from './data/stores'
export type { MediaCount } from './data/usage/media-orders'
export { UsageStore } from './data/usage/usage-store'
export { readJsonFile, writeFileAtomic } from './data/writing/files'
export { JsonFile } from './data/writing/json-file'
export { jsonPieces } from './data/writing/json-pieces'
export { LatestWriter } from './data/writing/latest-writer'
export { finishWrites } from './data/writing/unfinished-writes'
export { answeringFolders } from './disk/answering-folders'
export { digestOfFile, shortDigest } from './disk/digests'
export {
  comparablePath,
  existingFolders,
  isInsideFolders,
  leadsInside,
  liesWithin,
  realPathOf,
  realPlaceOf,
  samePath,
} from './disk/folders'
export { removeTemporary, renameNew, syncFile } from './disk/just-written'
export { isDiskFull, lateWrites } from './disk/late-writes'
export {
  eachEntryIn,
  entriesIn,
  isFile,
  isFolder,
  isLink,
  isProgram,
  namesIn,
  sizeOfFile,
  statsOf,
  textOfFile,
} from './disk/look'
export { ParsedFiles } from './disk/parsed-files'
export { saveWhole } from './disk/save-whole'
export { closedInZip, readZipEntries, type ZipEntry } from './disk/zip-entries'
export {
  type Download,
  DownloadRefused,
  DownloadStalled,
  DownloadUnwanted,
  downloadWithResume,
  httpsOnly,
} from './download'
export { giveWay } from './give-way'
export { inThread, NoProgress } from './in-thread'
export { keepOutOfLog, log, withoutKeys } from './log'
export { contentTypeOf, extensionOfType } from './media/content-types'
export { dataUrlOf } from './media/data-url'
export { withDrawnCodes } from './media/drawn-codes'
export { heicToJpeg } from './media/heic'
export { bodyWithin } from './media/limited-body'
export { measureFile, measureMedia } from './media/measure-media'
export { MediaSink } from './media/media-sink'
export { type MediaFacts, probeMedia, sniffMediaExtension } from './media/probe-media'
export { addressesOfName, fetchFor, isInOwnNetwork } from './own-networks'
export { answerHelperPage, helperPageOptions, tellHelperPage } from './pages/helper-pages'
export { JobPage, type OpenJobPage } from './pages/job-page'
export { answerRequests, type Handlers, tellPage, tellPages } from './pages/requests'
export { tellUser } from './pages/tell-user'
export { killProcessTree, spawnGuarded } from './processes/guarded-process'
export { OutputDecoder } from './processes/output-decoder'
export { programPath } from './processes/program-path'
export { type Ending, endingOf, runToEnd } from './processes/run-to-end'
export type { Program } from './program'
export { Signal } from './signal'
export { Work } from './work'
