/*
 * Puts the speech area together and answers the pages' requests for it. The model list and the
 * downloads share one callback, which sends the whole state to the pages after a change; the
 * recogniser reads the same list, and the transcriber works through the recogniser. The search for
 * installed models starts last and runs on after the transcriber is returned.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { speechNews, speechRequests } from '../../shared/channels/speech'
import type { SttState } from '../../shared/speech/offline-models'
import { translate } from '../../shared/texts/translate'
import { answerRequests, log, type Program, tellPages } from '../shell'
import { catalogEntryOf, speechCatalog } from './models/catalog'
import { SpeechDownloads } from './models/downloads'
import { importSpeechModel } from './models/import-model'
import { SpeechModelList } from './models/model-list'
import { findRecognizer } from './recognizer/find-recognizer'
import { OfflineRecognizer } from './recognizer/offline-recognizer'
import { saveSubtitleCues } from './save-cues'
import { Transcriber } from './transcribe/transcriber'

type Host = Pick<Program, 'platform' | 'appDir' | 'dataDir' | 'settings' | 'usage' | 'attachments'>

/** Speech becomes text: dictation, the sound of videos, subtitles, and the models that do it offline. */
export function setup(program: Host, catalog = speechCatalog): Transcriber {
  const { platform, appDir } = program
  const speechDir = join(program.dataDir, 'stt')
  // Handed on as a function, so that each use looks for the program again and one added later is
  // found without a restart.
  const findProgram = () => findRecognizer(appDir, speechDir)
  // The length is written here, not measured: another recording needs another number.
  const testRecording = async () => ({ wav: await readFile(join(appDir, 'voice-test.wav')), seconds: 5.6 })

  // This reads sttState, list and downloads, which are set further down, so it must not be called
  // before they are.
  const onChange = () => tellPages(platform.channels, speechNews.onSttChanged, sttState())
  const list = new SpeechModelList(speechDir, catalog, onChange)
  const downloads = new SpeechDownloads({ net: platform.net, list, folder: join(speechDir, 'downloads'), onChange })
  const offline = new OfflineRecognizer(list, findProgram)
  const transcriber = new Transcriber(program, offline)

  const sttState = (): SttState => ({
    engine: findProgram() !== null,
    models: list.models,
    preparing: [...list.pending],
    catalog: catalog.map(catalogEntryOf),
    jobs: downloads.jobs,
  })

  answerRequests(platform.channels, speechRequests, {
    // A failed query counts as access.
    micAccess: () => platform.app.access('microphone').catch(() => true), // then the microphone itself will tell
    transcribe: (_, wav, seconds) => transcriber.transcribeSpeech({ wav, seconds }),
    voicePrepare: () => transcriber.prepare(),
    voiceTest: async () => transcriber.test(await testRecording()),
    hearVideo: (_, wav, seconds) => transcriber.hearVideo({ wav, seconds }),
    saveSubs: (_, ref, cues) => saveSubtitleCues(program.attachments, ref, cues),
    sttState,
    sttDownload: (_, id) => downloads.downloadSpeechModel(id),
    sttCancel: (_, id) => downloads.cancel(id),
    sttRemove: (_, id) => list.removeSpeechModel(id),
    async sttImport({ window }) {
      // When no folder was chosen, the request answers null and nothing is imported.
      const [dir] = await platform.dialogs.openFolders(window, { title: translate('选择模型所在的文件夹') })
      if (!dir) return null
      const { wav } = await testRecording()
      // The candidate is not in the list yet, so it goes to tryOut, which takes the model itself
      // where recognizeFile would look up an id. If the import rejects, the list stays as it was.
      const model = await importSpeechModel(dir, candidate => offline.tryOut(candidate, wav))
      list.upsertSpeechModel(model)
      return model
    },
    sttReveal: async () => void (await platform.shell.openPath(list.folder)),
  })

  // Not awaited: until it is done, the state may lack models that are on the disk. A failure is
  // only logged, and the requests are answered all the same.
  list.rescanSpeechModels().catch(error => log('stt: looking for models failed', error))
  return transcriber
}
