import { shape } from '../../../shared/basics/shape'
import { log } from '../../shell'
import type { UpdateConfig } from '../config'
import { isPlainFileName, type UpdateFolder } from '../update-folder'
import { isNewer } from '../versions'
import { type FoundManifest, incomplete, type ReleaseSite } from './manifest'

interface Checksum {
  size: number
  sha256: string
}

export interface UpdateFile extends Checksum {
  name: string
  url?: string
  urls?: string[]
  /** Of an archive: what gzip makes of it, the runtime that it was built for, the oldest version that may take it. */
  unpacked?: Checksum
  electron?: string
  from?: string
}

/** `by hand`: the user downloads and installs it. `stuck`: its archive has failed, and there is nothing else. */
export type Choice = { way: 'app' | 'installer'; file: UpdateFile; urls: string[] } | { way: 'by hand' | 'stuck' }

const { text, number, list, record } = shape
const checksum = { size: number, sha256: text }
const fileShape = record<UpdateFile>(
  { name: text, ...checksum },
  { url: text, urls: list(text), unpacked: record(checksum), electron: text, from: text },
)

/** How this computer comes by a newer version. A check by hand gives an archive that has failed another chance. */
export function chooseFile(site: ReleaseSite, folder: UpdateFolder, found: FoundManifest, byHand: boolean): Choice {
  const { key, armed, runtime } = site.config
  const { version, files = {} } = found.manifest
  const installsItself = armed && key.startsWith('win32')
  const app = installsItself ? fileShape(files[`${key}-app`]) : undefined
  const appFits = app?.unpacked && app.electron === runtime && !(app.from && isNewer(app.from, site.current))
  if (appFits && byHand && folder.blocked.appFailed.includes(version)) {
    folder.setBlocked('appFailed', version, false)
    log('update: trying the app of', version, 'again (checked by hand)')
  }
  const way = appFits && !folder.blocked.appFailed.includes(version) ? 'app' : 'installer'
  const file = way === 'app' ? app : fileShape(files[key])
  log('update: found', version, file ? `${file.name}${way === 'app' ? ' (the app)' : ''}` : `(nothing for ${key})`)
  if (!file || !installsItself || (way === 'installer' && !/\.exe$/i.test(file.name))) {
    return { way: appFits ? 'stuck' : 'by hand' }
  }
  if (!isPlainFileName(file.name)) throw incomplete()
  return { way, file, urls: downloadUrlsOf(file, found, site.config) }
}

function downloadUrlsOf({ name, url, urls = [] }: UpdateFile, found: FoundManifest, { testMode, page }: UpdateConfig) {
  const beside = testMode && new URL(encodeURIComponent(name), found.source).href
  const asset = !testMode && page && `${page}/releases/download/v${found.manifest.version}/${encodeURIComponent(name)}`
  return [...new Set([url, beside, ...urls, asset].flatMap(address => address || []))]
}
