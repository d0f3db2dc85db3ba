/*
 * Starts the speech area for a test on temporary folders, with a fake platform and a small script
 * as the recogniser. Requests go through a page's channels as in the program, and the script notes
 * each of its starts in a file that the test can read. Folders, sites and the changed environment
 * are undone when the test finishes, so these helpers must be called while a test runs.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { FakePlatform } from '../../desktop/fake'
import type { Requests } from '../../shared/channels/row'
import { speechRequests } from '../../shared/channels/speech'
import type { NewUsageRecord } from '../../shared/chat/usage'
import { type Settings, settingsDefaults } from '../../shared/settings/settings'
import { startSpeechSite } from '../../tests/services/speech'
import { AttachmentStore, type Program } from '../shell'
import type { CatalogRow } from './models/catalog'
import { setup } from './setup'

/**
 * Stands in the recogniser's place. A recording is a text here: the words that it hears, or what it is to do instead. A
 * model whose file says "paraformer" runs as nothing else.
 */
const practiceRecognizer = `#!${process.execPath}
const { appendFileSync, readFileSync, writeSync } = require('node:fs')
const args = process.argv.slice(2)
appendFileSync(__dirname + '/runs', JSON.stringify({ pid: process.pid, args }) + '\\n')
const fail = text => { writeSync(2, text + '\\nDone!\\n'); process.exit(3) }
writeSync(2, 'OfflineRecognizerConfig(feat_config=…)\\nCreating recognizer ...\\n')
const senseVoice = args.find(arg => arg.startsWith('--sense-voice-model='))?.split('=')[1]
if (senseVoice && readFileSync(senseVoice, 'utf8') === 'paraformer') fail('/src/csrc/model.cc:Init:7 no lang_auto')
for (const path of args.filter(arg => !arg.startsWith('--'))) {
  const heard = readFileSync(path, 'utf8')
  if (heard === '#hang') setInterval(() => {}, 1000)
  else if (heard === '#die') process.kill(process.pid, 'SIGKILL')
  else if (heard.startsWith('#fail ')) fail(heard.slice(6))
  else if (heard.startsWith('#print ')) writeSync(2, heard.slice(7) + '\\r\\n')
  else writeSync(1, JSON.stringify({ lang: 'zh', text: heard }) + '\\n')
}
`

/**
 * The paths are relative to the models folder: the id sense-voice gives sense-voice/model.onnx and
 * sense-voice/tokens.txt.
 */
export const modelFiles = (id: string, content = 'weights') => ({
  [`${id}/model.onnx`]: content,
  [`${id}/tokens.txt`]: 'a 0',
})

/**
 * Adds to a folder or overwrites in it, and leaves its other files alone; without a folder it
 * makes a temporary one.
 */
export function folderWith(files: Record<string, string> = {}, folder = temporaryFolder()): string {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    // The practice recogniser is started as a program, so it must be executable. The mode counts
    // only when the file is created; one that is overwritten keeps its own.
    writeFileSync(join(folder, path), content, { mode: 0o755 })
  }
  return folder
}

function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'speech-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

export async function siteThat(answer: Parameters<typeof startSpeechSite>[0]) {
  const site = await startSpeechSite(answer)
  onTestFinished(site.stop)
  return site
}

interface SpeechOptions {
  /** Files that lie among the models before the start. */
  models?: Record<string, string>
  settings?: Partial<Settings>
  catalog?: CatalogRow[]
  /** Of an earlier start. */
  dataDir?: string
}

/** The area on a data folder of its own, as a page reaches it. */
export async function startSpeech({ models, settings, catalog, dataDir = temporaryFolder() }: SpeechOptions = {}) {
  // With the data folder of an earlier start, what was installed then is still there beside these
  // files.
  const modelsDir = folderWith(models, join(dataDir, 'stt/models'))
  // The empty runs file lets a test ask for the runs before there has been one.
  const engineDir = folderWith({ 'sherpa-onnx-offline': practiceRecognizer, runs: '' })
  // findRecognizer looks in this folder before the others. It must be set before setup, which
  // begins to look for models at once.
  vi.stubEnv('TAVRIN_STT_ENGINE', engineDir)
  onTestFinished(() => void vi.unstubAllEnvs())
  // One level down, because findRecognizer also looks in ../stt, which thus stays inside this
  // test's own folder. The practice recogniser hears the recording's content as its words.
  const appDir = join(folderWith({ 'dist/voice-test.wav': '你好' }), 'dist')

  const platform = new FakePlatform()
  const page = await platform.page()
  const used: NewUsageRecord[] = []
  const attachments = new AttachmentStore(dataDir)
  // Only the parts that setup asks for, hence the cast below. Usage records are collected in an
  // array for the test to compare.
  const program = {
    ...{ platform, appDir, dataDir, attachments },
    settings: { current: { ...settingsDefaults, ...settings } },
    usage: { record: (record: NewUsageRecord) => used.push(record) },
  }
  const transcriber = setup(program as unknown as Program, catalog)
  // Makes one function for each request, under the request's name: ask.sttState() invokes the
  // channel of sttState from the page.
  const ask = Object.fromEntries(
    Object.entries(speechRequests).map(([name, { channel }]) => [
      name,
      (...args: unknown[]) => page.invoke(channel, ...args),
    ]),
  ) as Requests<typeof speechRequests>
  // Each start appends one line of JSON, so the file ends in a line break, and the empty piece
  // after it is skipped.
  const runs = (): { pid: number; args: string[] }[] =>
    readFileSync(join(engineDir, 'runs'), 'utf8')
      .split('\n')
      .flatMap(line => (line ? JSON.parse(line) : []))
  const installed = async () => (await ask.sttState()).models.map(({ id }) => id)
  return { ask, transcriber, platform, page, used, attachments, dataDir, modelsDir, engineDir, runs, installed }
}
