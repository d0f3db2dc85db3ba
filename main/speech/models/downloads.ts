import { existsSync } from 'node:fs'
import { mkdir, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Net } from '../../../desktop'
import type { SpeechDownloadProgress } from '../../../shared/speech/offline-models'
import { translate } from '../../../shared/texts/translate'
import { describeRequestError } from '../../models'
import { deleteTree, downloadWithResume, log, renameNew, runToEnd } from '../../shell'
import { type CatalogRow, catalogEntryOf, type SourceFile, type SpeechSource, speechModelSources } from './catalog'
import { detectModelFiles } from './model-files'
import type { SpeechModelList } from './model-list'
import { measureSourceSpeed } from './source-speed'

interface Services {
  net: Pick<Net, 'fetch'>
  list: SpeechModelList
  /** For what is not yet a model. */
  folder: string
  onChange(): void
}

/** The running downloads, at most one for each model of the catalogue. */
export class SpeechDownloads {
  private readonly running = new Map<string, ModelDownload>()

  constructor(private readonly services: Services) {
    try {
      deleteTree(services.folder) // hundreds of megabytes, of a run that was ended
    } catch (error) {
      log('stt: an earlier download stays', error)
    }
  }

  get jobs(): Record<string, SpeechDownloadProgress> {
    return Object.fromEntries([...this.running].map(([id, { progress }]) => [id, { ...progress }]))
  }

  /** Resolves when the model is installed or the download was cancelled. Rejects with a text for the user. */
  async downloadSpeechModel(id: string): Promise<void> {
    const { list, onChange } = this.services
    const row = list.catalog.find(entry => entry.id === id)
    if (!row) throw new Error('unknown model')
    if (this.running.has(id)) return
    const download = new ModelDownload(row, this.services)
    this.running.set(id, download)
    onChange()
    try {
      await download.install()
    } catch (error) {
      if (download.cancelling.signal.aborted) return log('stt: download of', id, 'cancelled')
      log('stt: download of', id, 'failed', error)
      const text = '下载「{0}」没成功：{1}。也可以自己下载模型，解压后点「导入模型文件夹…」'
      throw new Error(translate(text, catalogEntryOf(row).name, describeRequestError(error)))
    } finally {
      await download.tidy().catch(error => log('stt: tidying after a download failed', error))
      this.running.delete(id)
      onChange()
    }
  }

  /** Once the archive is being unpacked it is too late: the model is installed. */
  cancel(id: string): void {
    this.running.get(id)?.cancelling.abort()
  }
}

class ModelDownload {
  readonly cancelling = new AbortController()
  progress: SpeechDownloadProgress
  private readonly archive: string
  private readonly unpacked: string
  private sample = { at: 0, received: 0 }
  private toldAt = 0

  constructor(
    private readonly row: CatalogRow,
    private readonly services: Services,
  ) {
    this.progress = { received: 0, total: row.download, phase: 'probe' }
    this.archive = join(services.folder, `${row.id}.tar.bz2`)
    this.unpacked = join(services.folder, `${row.id}-unpack`)
  }

  async install(): Promise<void> {
    const { list } = this.services
    const from = await this.fetchFromFirst(await this.sourcesBySpeed())
    const found = await detectModelFiles(from)
    if (!found) throw new Error(translate('下载的文件里没找到模型'))
    const dir = join(list.folder, this.row.id)
    await rm(dir, { recursive: true, force: true })
    await mkdir(dir, { recursive: true })
    // The tokens move last: a folder that a crash leaves half filled is not taken for a model.
    for (const name of Object.values(found.files)) await renameNew(join(from, name), join(dir, name))
    list.add(this.row.id, found)
    log('stt: installed', this.row.id, 'from', this.progress.from)
  }

  async tidy(): Promise<void> {
    for (const path of [this.archive, this.unpacked]) await rm(path, { recursive: true, force: true })
  }

  private async sourcesBySpeed(): Promise<SpeechSource[]> {
    const { signal } = this.cancelling
    const measured = await Promise.all(
      speechModelSources(this.row).map(async source => ({
        source,
        speed: await measureSourceSpeed(this.services.net, source, signal),
      })),
    )
    signal.throwIfAborted()
    measured.sort((a, b) => b.speed - a.speed)
    log(
      'stt: sources',
      measured.map(({ source, speed }) => `${source.host} ${Math.round(speed / 1024)} KB/s`).join(', '),
    )
    return measured.map(({ source }) => source)
  }

  /** Answers the folder with the model's files. */
  private async fetchFromFirst(sources: SpeechSource[]): Promise<string> {
    const notes: string[] = []
    for (const source of sources) {
      this.sample = { at: Date.now(), received: 0 }
      this.tell({ received: 0, total: source.size, phase: 'download', from: source.host })
      try {
        await this.tidy()
        await mkdir(this.unpacked, { recursive: true })
        return await ('archive' in source ? this.fetchArchive(source.archive) : this.fetchFiles(source.files))
      } catch (error) {
        this.cancelling.signal.throwIfAborted()
        log('stt: source', source.host, 'failed', error)
        notes.push(translate('{0}：{1}', source.host, describeRequestError(error)))
      }
    }
    throw new Error(notes.join(translate('；')))
  }

  private async fetchArchive(url: string): Promise<string> {
    await this.downloadFile(url, this.archive)
    this.tell({ ...this.progress, phase: 'extract' })
    await extractArchive(this.archive, this.unpacked)
    const inner = join(this.unpacked, this.row.archiveDir)
    return existsSync(inner) ? inner : this.unpacked
  }

  private async fetchFiles(files: SourceFile[]): Promise<string> {
    for (const { url, name, size } of files) {
      const written = await this.downloadFile(url, join(this.unpacked, name))
      if (written !== size) throw new Error(translate('{0} 不完整（{1} / {2} 字节）', name, written, size))
    }
    return this.unpacked
  }

  private downloadFile(url: string, path: string): Promise<number> {
    const before = this.progress.received
    const { signal } = this.cancelling
    const onProgress = (bytes: number) => this.count(before + bytes)
    // A line that breaks for a moment breaks for every source.
    return downloadWithResume(this.services.net, { url, path, signal, onProgress, tries: 3 })
  }

  private count(received: number): void {
    const { progress, sample } = this
    const now = Date.now()
    progress.received = received
    if (now - sample.at >= 1000) {
      const rate = ((received - sample.received) * 1000) / (now - sample.at)
      progress.rate = 0.6 * (progress.rate ?? rate) + 0.4 * rate
      this.sample = { at: now, received }
    }
    if (now - this.toldAt > 250) this.tell(progress)
  }

  private tell(progress: SpeechDownloadProgress): void {
    this.progress = progress
    this.toldAt = Date.now()
    this.services.onChange()
  }
}

/** With the system's tar, which knows the compression by itself. */
async function extractArchive(archive: string, folder: string): Promise<void> {
  // On Windows, the tar of other tools may come first on the path, and takes "C:" for a host.
  const tar = process.platform === 'win32' ? join(process.env.SystemRoot ?? 'C:\\Windows', 'System32/tar.exe') : 'tar'
  const { code, signal, failure, errors } = await runToEnd(tar, ['-xf', archive, '-C', folder])
  if (code !== 0) {
    throw new Error(
      translate('解压失败：{0}', failure ?? (String(errors).trim().slice(0, 200) || String(code ?? signal))),
    )
  }
  await keepPlainFiles(folder)
}

/** A link may lead anywhere, and what it leads to would be read, and moved away, as part of the model. */
async function keepPlainFiles(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await keepPlainFiles(path)
    else if (!entry.isFile()) await rm(path)
  }
}
