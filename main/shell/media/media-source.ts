import { createReadStream, statSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { basename, extname, isAbsolute, join, resolve } from 'node:path'
import { type AppWindow, FileBytes, facts, type Platform } from '../../../desktop'
import { isWebAddress } from '../../../shared/basics/addresses'
import { fileTime } from '../../../shared/basics/format'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import { translate } from '../../../shared/texts/translate'
import type { AttachmentStore } from '../data/attachments/attachment-store'
import { fileNameOf } from '../data/conversations/conversation-files'
import type { SettingsStore } from '../data/settings/settings-store'
import { insideAnswering } from '../disk/answering-folders'
import { isFile } from '../disk/look'
import { saveWhole } from '../disk/save-whole'
import { extensionOfType } from './content-types'
import { decodeDataUrl } from './data-url'
import { bodyWithin } from './limited-body'
import { sniffMediaExtension } from './probe-media'

interface MediaServices {
  platform: Pick<Platform, 'dialogs' | 'net' | 'shell'>
  settings: SettingsStore
  attachments: AttachmentStore
  mainWindow(): AppWindow | null
}

/** A picture, video or file that a page shows, with its short extension. Local ones stay on the disk. */
type Media = { path: string; extension: string } | { bytes: Uint8Array; extension: string }

const largestPreview = 300 * 1024 * 1024

/** What pages do with media: they name a stored file, a file in an allowed folder, a data URL or a web address. */
export class MediaSources {
  constructor(private readonly services: MediaServices) {}

  /** Null for what cannot be had. */
  async read(source: string): Promise<Uint8Array | FileBytes | null> {
    const media = await this.find(source)
    if (!media) return null
    if ('bytes' in media) return media.bytes
    if (statSync(media.path).size > largestPreview) throw tooLarge()
    return new FileBytes(media.path)
  }

  /** False when the user chose no place. */
  async saveAs(source: string, name?: string): Promise<boolean> {
    const media = await this.find(source)
    if (!media) throw new Error(translate('文件已经不在了，或者下载不下来'))
    const extension = media.extension || 'bin'
    const path = await this.services.platform.dialogs.save(this.services.mainWindow(), {
      title: translate('另存为'),
      path: join(facts.downloads, name ? basename(name) : `Tavrin-${fileTime(Date.now())}.${extension}`),
      filters: [{ name: extension.toUpperCase(), extensions: [extension] }],
    })
    if (!path) return false
    // Not as a copy: stored files are for the user alone, and others may be meant to read this one.
    const content = 'path' in media ? createReadStream(media.path, { highWaterMark: 2 ** 20 }) : media.bytes
    await saveWhole(path, unfinished => writeFile(unfinished, content, { flush: true }))
    return true
  }

  /** With the program that the system has for it. False when it has none. */
  async open(source: string, name?: string): Promise<boolean> {
    const { shell } = this.services.platform
    const path = await this.localPathOf(source)
    if (path && !isFile(path)) throw new Error(translate('文件已不在了'))
    if (path && isStored(source)) {
      this.services.attachments.noteOpened(path, fileNameOf(name || `Tavrin-${fileTime(Date.now())}`, path))
    }
    if (path && startsSomething(path)) {
      shell.showInFolder(path)
      return true
    }
    if (path) return (await shell.openPath(path)) === ''
    return isWebAddress(source) && shell.openAddress(source)
  }

  /** Pages reach only stored files and the folders that the user allowed. */
  private async localPathOf(source: string): Promise<string | null> {
    if (isStored(source)) return this.services.attachments.attachmentPathOfRef(source)
    if (!isAbsolute(source)) return null
    const isOpen = await insideAnswering(this.services.settings.current.workspace.folders)
    return isOpen(source) ? resolve(source) : null
  }

  private async find(source: string): Promise<Media | null> {
    const path = await this.localPathOf(source)
    if (path) return isFile(path) ? { path, extension: extname(path).slice(1) } : null
    const data = decodeDataUrl(source)
    if (data) return { bytes: data.bytes, extension: extensionOf(data.bytes, data.type, data.type.split('/')[1]) }
    return isWebAddress(source) ? this.download(source) : null
  }

  private async download(address: string): Promise<Media | null> {
    const response = await this.services.platform.net.fetch(address, { timeoutMs: 120_000 }).catch(() => null)
    if (!response?.ok) return null
    const bytes = await bodyWithin(largestPreview, response)
    if (!bytes) throw tooLarge()
    const named = extname(new URL(address).pathname).slice(1)
    return { bytes, extension: extensionOf(bytes, response.headers.get('content-type') ?? '', named) }
  }
}

const isStored = (source: string) => source.startsWith(attachmentUrl(''))

/** Of pictures the bytes tell it best: many addresses name the program that has sent them. */
function extensionOf(bytes: Uint8Array, type: string, named = ''): string {
  const kind = mediaKindOf(`.${named}`)
  if (kind === 'video' || kind === 'audio') return named.toLowerCase()
  const extension = sniffMediaExtension(bytes) ?? extensionOfType(type) ?? named
  return /^\w{1,5}$/.test(extension) ? extension.toLowerCase() : 'bin'
}

function tooLarge(): Error {
  return new Error(translate('文件太大，无法预览'))
}

/** Programs, scripts and what leads to them. The card of a stranger's chat may call one a video. */
function startsSomething(path: string): boolean {
  const extensions = [
    'exe|com|bat|cmd|ps[12]\\w*|psm1|vb[es]?|jse?|ws[cfh]|hta|lnk|url|scr|pif|ms[cip]|reg|cpl|jar|scf|inf|gadget|appref-ms',
    'application|library-ms|settingcontent-ms|sh|bash|zsh|py\\w?|pl|rb|desktop|appimage|run|command|app|workflow|terminal|iqy|slk|xll|rdp|jnlp|chm|diagcab|webloc|inetloc|fileloc',
  ].join('|')
  return !extname(path) || new RegExp(`\\.(?:${extensions})$`, 'i').test(path)
}
