import { existsSync } from 'node:fs'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join, resolve, sep } from 'node:path'
import type { Net } from '../../../../desktop'
import { isRecord } from '../../../../shared/basics/values'
import { kilnorAddresses } from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import { errorMessage } from '../../../models'
import {
  DownloadRefused,
  downloadWithResume,
  httpsOnly,
  readZipEntries,
  renameNew,
  type ZipEntry,
} from '../../../shell'
import { type InstallRun, KilnorInstallError } from './install-run'

const networkHint = () => translate('检查网络或代理（设置 → 网络）后再点安装')

function repository(): string {
  if (kilnorAddresses.repository) return kilnorAddresses.repository
  throw new KilnorInstallError(translate('这个版本的 Tavrin 还没有 Kilnor 的下载地址，装不了'))
}

/** The newest release's tag. */
export async function fetchLatestKilnorRelease(fetch: Net['fetch'], signal: AbortSignal): Promise<string> {
  const { gitHub, gitHubApi } = kilnorAddresses
  const given = process.env.TAVRIN_KILNOR_RELEASES
  const address = given || `${gitHubApi}/repos/${repository()}/releases/latest`
  const request = { signal, timeoutMs: 30_000 }
  const byInterface = async () => {
    const headers = { Accept: 'application/vnd.github+json', 'User-Agent': 'Tavrin' }
    const response = await fetch(address, { ...request, headers })
    const release: unknown = await response.json()
    return response.ok && isRecord(release) && release.tag_name
  }
  // The interface answers only some dozen times an hour for all who share an address.
  const byPage = async () => {
    const { url } = await fetch(`${gitHub}/${repository()}/releases/latest`, { ...request, method: 'HEAD' })
    return decodeURIComponent(/\/releases\/tag\/([^/?#]+)/.exec(url)?.[1] ?? '')
  }
  for (const ask of given ? [byInterface] : [byInterface, byPage]) {
    const tag = await ask().catch(() => signal.throwIfAborted())
    if (isSafeTag(tag)) return tag
  }
  throw new KilnorInstallError(translate('连不上 GitHub，拿不到 Kilnor 的最新版本'), networkHint())
}

/** The tag names a folder that the install deletes: that must lie in the root, and not be the one with the models. */
function isSafeTag(tag: unknown): tag is string {
  return typeof tag === 'string' && /^[\w.+-]+$/.test(tag) && !tag.includes('..') && !/^v?data\.?$/i.test(tag)
}

/** Brings the release's source into `dir`, whole or not at all. */
export async function downloadKilnorRelease(tag: string, dir: string, run: InstallRun): Promise<void> {
  const pattern =
    process.env.TAVRIN_KILNOR_ZIP || `${kilnorAddresses.gitHub}/${repository()}/archive/refs/tags/{tag}.zip`
  const url = pattern.replace('{tag}', encodeURIComponent(tag))
  run.show({ stage: 'fetch', title: translate('下载 Kilnor {0}', tag), line: url, received: 0, total: undefined })
  const [archive, staging] = [`${dir}.part.zip`, `${dir}.part`] // "….zip" may be the user's own download
  try {
    await downloadToRun(url, archive, run).catch(explainDownloadFailure)
    await unpack(await readFile(archive), staging)
  } finally {
    await rm(archive, { force: true })
  }
  if (!existsSync(join(staging, 'setup.py'))) {
    throw new KilnorInstallError(translate('下载的 Kilnor 不完整（没有 setup.py）'), translate('再点一次安装'))
  }
  await rm(dir, { recursive: true, force: true })
  await renameNew(staging, dir)
}

/** Fetches a file that will be run, from its first byte. */
export async function downloadToRun(url: string, path: string, { fetch, signal, show }: InstallRun): Promise<void> {
  const refusal = (origin: string) => translate('只从 https 地址下载：{0}', origin)
  await rm(path, { force: true })
  await downloadWithResume(
    { fetch: httpsOnly(fetch, { refusal, orFromHere: true }) },
    { url, path, signal, onProgress: (received, total) => show({ received, total: total || undefined }) },
  )
}

function explainDownloadFailure(error: NodeJS.ErrnoException): never {
  if (error.path || error.code === 'ENOSPC') throw error // of the disk, so the network is not to blame
  const reason = error instanceof DownloadRefused ? error.status : errorMessage(error).slice(0, 120)
  throw new KilnorInstallError(translate('下载 Kilnor 没成功（{0}）', reason), networkHint())
}

/** A release is source code, of a few megabytes. */
const largestFile = 256 * 1024 ** 2

async function unpack(archive: Buffer, folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true })
  const entries = filesOf(archive)
  const top = /^[^/]+\//.exec(entries[0]?.name ?? '')?.[0] ?? ''
  const cut = entries.every(({ name }) => name.startsWith(top)) ? top.length : 0
  for (const entry of entries) {
    const name = entry.name.slice(cut)
    const path = resolve(folder, name)
    if (name.includes('..') || !path.startsWith(folder + sep)) continue
    const content = await entry.unpack(largestFile).catch(() => null)
    if (!content) return rm(folder, { recursive: true, force: true }) // a damaged release counts as an empty one
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, content, /\.(sh|py)$/.test(name) ? { mode: 0o755 } : {})
  }
}

function filesOf(archive: Buffer): ZipEntry[] {
  try {
    return readZipEntries(archive)
  } catch {
    return [] // such as a hotel's login page: there is no setup.py in it either
  }
}
