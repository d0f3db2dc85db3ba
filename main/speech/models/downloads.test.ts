/*
 * Runs the download of a speech model against local HTTP servers that stand in for the release
 * mirror and the hubs. A `Site` is the answer of one server, and small sites are wrapped to be
 * slow, short, broken or stalled. `start` puts them behind the two environment variables and
 * starts the speech service with a catalogue of one model. The tests then ask for a download, and
 * read the outcome from the job's state, the folders on disk and the changes told to the page.
 */
import { existsSync, readdirSync, readFileSync, symlinkSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { SttState } from '../../../shared/speech/offline-models'
import { setLanguage } from '../../../shared/texts/translate'
import { lacks } from '../../../tests/lacks'
import { archiveOf, type SpeechRequest } from '../../../tests/services/speech'
import { folderWith, siteThat, startSpeech } from '../speech.fixture'
import type { CatalogRow } from './catalog'

/**
 * The byte lengths, 7 and 3, are the sizes that `tiny` declares for its mirror, so one byte less
 * counts as incomplete. The installed size is their sum, 10.
 */
const files = { 'model.int8.onnx': 'weights', 'tokens.txt': 'a 0' }
const tiny: CatalogRow = {
  ...{ id: 'tiny', name: 'Tiny', kind: 'paraformer', desc: '', download: 200, archiveDir: 'tiny-2025' },
  mirror: { repository: 'tiny-files', files: { 'model.int8.onnx': 7, 'tokens.txt': 3 } },
}

type Site = (request: SpeechRequest, reply: ServerResponse) => unknown

/**
 * The extra `model.onnx` and `test_wavs` must not be installed: the int8 model is preferred, and
 * only the detected files are moved.
 */
const archive = (
  content: Record<string, string> = { ...files, 'model.onnx': 'large', 'test_wavs/0.wav': '' },
): Site => {
  const bytes = archiveOf('tiny-2025', dir => folderWith(content, dir))
  return ({ path }, reply) => (path === '/tiny-2025.tar.bz2' ? reply.end(bytes) : reply.writeHead(404).end())
}
const hub: Site = ({ path }, reply) =>
  reply.end(Reflect.get(files, path.replace('/csukuangfj/tiny-files/resolve/main/', '')))
const refusing: Site = (_, reply) => reply.writeHead(503).end()
const sending =
  (text: string): Site =>
  (_, reply) =>
    reply.end(text)
/** Fails the test of its speed, and then does as `site` does. */
const slow =
  (site: Site): Site =>
  (request, reply) =>
    (request.headers.range ? refusing : site)(request, reply)

/**
 * The position of a site is its number in `story`: 0 for the releases, 1 and up for the hubs.
 */
async function start(releases: Site, ...hubs: Site[]) {
  const speech = await startSpeech({ catalog: [tiny] })
  const sites = await Promise.all([releases, ...hubs].map(siteThat))
  const [first, ...others] = sites.map(({ url }) => url)
  vi.stubEnv('TAVRIN_STT_MIRROR', `${first}/`)
  vi.stubEnv('TAVRIN_STT_HF', others.join(','))
  const downloads = join(speech.dataDir, 'stt/downloads')
  const leftovers = () => (existsSync(downloads) ? readdirSync(downloads) : [])
  /** The phases that the page was told of, with the place of their source. */
  const story = () => {
    // States without a job for `tiny` add nothing. The set drops repeats, since progress is told
    // many times in one phase.
    const jobs = speech.page.heardOn('stt:changed').flatMap(([state]) => (state as SttState).jobs.tiny ?? [])
    return [
      ...new Set(jobs.map(({ phase, from }) => `${phase} ${sites.findIndex(({ host }) => host === from)}`)),
    ].join()
  }
  return { ...speech, sites, leftovers, story }
}

// The third column is read as phase and site. In the probe no source is chosen yet, so `findIndex`
// gives -1. A hub serves bare files, so there "download 2" ends the story, while an archive goes
// on to "extract 0".
test.each<[string, () => Site[], string]>([
  ['the archive', () => [archive()], 'probe -1,download 0,extract 0'],
  ['the fastest source', () => [slow(archive()), slow(hub), hub], 'probe -1,download 2'],
  [
    'a hub, when the archive is damaged',
    () => [sending('BZh9 nonsense'), slow(hub)],
    'probe -1,download 0,extract 0,download 1',
  ],
  [
    'the slowest, when a file is a byte short',
    () => [slow(archive()), sending('weight')],
    'probe -1,download 1,download 0,extract 0',
  ],
])('a model comes from %s', async (_, sites, told) => {
  const [releases = refusing, ...hubs] = sites()
  const { ask, modelsDir, leftovers, story } = await start(releases, ...hubs)
  // The second request finds the model in `running` and returns at once, so the story shows one
  // download.
  await Promise.all([ask.sttDownload('tiny'), ask.sttDownload('tiny')])
  expect(await ask.sttState()).toMatchObject({ jobs: {}, models: [{ id: 'tiny', kind: 'paraformer', size: 10 }] })
  expect(readdirSync(join(modelsDir, 'tiny'))).toEqual(Object.keys(files))
  expect(readFileSync(join(modelsDir, 'tiny/model.int8.onnx'), 'utf8')).toBe('weights')
  expect([story(), leftovers()]).toEqual([told, []])
})

test('an archive whose line breaks is fetched on from there', async () => {
  // The length must be known beforehand, for the declared size of the broken answer and for the
  // range of the resumed one.
  const bytes = archiveOf('tiny-2025', dir => folderWith(files, dir))
  let begun: ServerResponse | undefined
  const beginning: Site = (_, reply) => {
    begun = reply.writeHead(200, { 'Content-Length': bytes.length })
    begun.write(bytes.subarray(0, 99))
  }
  const { ask, installed } = await start((request, reply) => {
    // Just the continuation from byte 99 is served. A range for the speed test gets 503, and a
    // request without a range gets the first 99 bytes.
    if (request.headers.range !== 'bytes=99-') return slow(beginning)(request, reply)
    reply.writeHead(206, { 'Content-Range': `bytes 99-${bytes.length - 1}/${bytes.length}` }).end(bytes.subarray(99))
  })
  const download = ask.sttDownload('tiny')
  // The line may break only after all 99 bytes have arrived: with fewer, the client would ask for
  // another offset and be refused.
  await expect.poll(async () => (await ask.sttState()).jobs.tiny).toMatchObject({ received: 99 })
  begun?.destroy()
  await download
  expect(await installed()).toEqual(['tiny'])
})

test('a failure tells what each source did, and leaves nothing behind', async () => {
  // Sends 3 of the 7 promised bytes, and cuts the line once they are written. Attempts to resume
  // carry a range, which `slow` refuses.
  const breaking: Site = (_, reply) => reply.writeHead(200, { 'Content-Length': 7 }).write('wei', () => reply.destroy())
  const { ask, sites, leftovers, installed } = await start(
    sending('x'.repeat(2000)),
    slow(sending('weight')),
    slow(breaking),
    (_, reply) => reply.writeHead(404).end(),
  )
  // One note for each site, in the order of trying: the first is the only one that passes the
  // speed test. The wording of a broken connection is left open.
  const notes = ['解压失败：.+', 'model.int8.onnx 不完整（6 / 7 字节）', '.+', 'HTTP 404']
  const told = notes.map((note, i) => `${sites[i]?.host}：${note}`).join('；')
  // The flag `s` lets the dot match line breaks, which the output of tar may contain.
  await expect(ask.sttDownload('tiny')).rejects.toThrow(new RegExp(`^下载「Tiny」没成功：${told}。也可以`, 's'))
  expect([leftovers(), await installed(), (await ask.sttState()).jobs]).toEqual([[], [], {}])
  await expect(ask.sttDownload('../other')).rejects.toThrow('unknown model')

  // This archive unpacks well, so the failure comes from the detection of the files, after the
  // loop over the sources has ended.
  const empty = await start(archive({ readme: '' }))
  await expect(empty.ask.sttDownload('tiny')).rejects.toThrow('下载的文件里没找到模型')

  await setLanguage('en')
  // The language is shared by the whole module, so it is set back even when an expectation below
  // fails.
  onTestFinished(() => setLanguage('zh'))
  const short = await start(sending('BZh9 nonsense'), slow(sending('weight')))
  await expect(short.ask.sttDownload('tiny')).rejects.toThrow(
    /^Couldn’t download “Tiny”: [\d.:]+: [^；]+; [\d.:]+: model\.int8\.onnx [^；]+$/,
  )
})

test.skipIf(lacks.links)(
  'a link in an archive neither takes files from elsewhere nor becomes part of a model',
  async () => {
    // The links point here, outside the archive. Moving the model's files through them would empty
    // this folder.
    const own = folderWith(files)
    const linkedFolder = archiveOf('tiny-2025', dir => symlinkSync(own, dir))
    const linkedFile = archiveOf('tiny-2025', dir =>
      symlinkSync(join(own, 'tokens.txt'), join(folderWith({ 'model.onnx': '' }, dir), 'tokens.txt')),
    )
    // With the links removed, the first archive leaves no folder at all, and the second a
    // `model.onnx` without tokens. Neither is a model.
    for (const bytes of [linkedFolder, linkedFile]) {
      const { ask } = await start((_, reply) => reply.end(bytes))
      await expect(ask.sttDownload('tiny')).rejects.toThrow('下载的文件里没找到模型')
    }
    expect(readdirSync(own)).toEqual(Object.keys(files))
  },
)

/**
 * Never ends its answer, so that the job stays in its phase until the cancel.
 */
const stalling: Site = (_, reply) => reply.write('BZh')

// Unwrapped, the site holds up the speed test itself, with 0 bytes received. Wrapped in `slow` it
// fails that test, and the download then hangs after the 3 bytes of "BZh".
test.each([
  ['probe', stalling, 0],
  ['download', slow(stalling), 3],
])('a cancel in the phase %s ends quietly, and no other source is tried', async (phase, site, received) => {
  const { ask, sites, leftovers, installed } = await start(site, slow(hub))
  const download = ask.sttDownload('tiny')
  await expect.poll(async () => (await ask.sttState()).jobs.tiny).toMatchObject({ phase, received })
  await ask.sttCancel('tiny')
  // Must resolve: an aborted download is logged, not reported as an error.
  await download
  expect([leftovers(), await installed(), (await ask.sttState()).jobs]).toEqual([[], [], {}])
  // Requests with a range belong to the speed test and may have reached the hub. One without would
  // be a download.
  expect(sites[1]?.requests.filter(({ headers }) => !headers.range)).toEqual([])
})
