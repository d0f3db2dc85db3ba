/*
 * Finds out which version is the newest by asking a mirror, if one is set, and the repository's
 * addresses at the same time. The mirror's answer is used unless the repository names a newer
 * version within the grace period; without a mirror answer the repository decides alone, errors
 * included. Each answer is limited in time and size and must hold a valid version before it
 * counts.
 */
import type { Net } from '../../../desktop'
import { shape } from '../../../shared/basics/shape'
import { jsonIn } from '../../../shared/basics/values'
import { within } from '../../../shared/pacing/within'
import { translate } from '../../../shared/texts/translate'
import { errorMessage } from '../../models'
import { bodyWithin, log } from '../../shell'
import type { UpdateConfig } from '../config'
import { isNewer, isVersion, withoutV } from '../versions'

/** The `latest.json` of a release. */
export interface UpdateManifest {
  /** Without its "v". */
  version: string
  notes?: string
  date?: string
  /** By system: "win32-x64" is its installer, "win32-x64-app" its archive. */
  files?: Record<string, unknown>
}

export interface FoundManifest {
  manifest: UpdateManifest
  /**
   * The address without the added time; in test mode file names are resolved against it.
   */
  source: string
}

export interface ReleaseSite {
  config: UpdateConfig
  fetch: Net['fetch']
  /** The version that runs. */
  current: string
}

const { text, record } = shape
/**
 * Entries of files stay unchecked here; chooseFile checks the one it needs.
 */
const manifestShape = record<UpdateManifest>({ version: text }, { notes: text, date: text, files: record() })

export const incomplete = () => new Error(translate('版本信息不完整'))

/** The maker's service is near and the repository is first: that one gets a little time to know better. */
export async function newestUpdateManifest(site: ReleaseSite, byHand: boolean): Promise<FoundManifest> {
  const { mirror, graceMs } = site.config
  // Started before the mirror is awaited, so its time runs alongside.
  const repository = repositoryManifest(site)
  // Handles a rejection even when the mirror's answer is returned and nobody looks at the
  // repository again; otherwise it would be an unhandled rejection.
  const inRepository = repository.catch(() => null)
  const own = mirror ? await fetchUpdateManifest(site, mirror, 10_000).catch(() => null) : null
  if (!own) return repository
  // Someone who asked by hand waits longer: a graceMs of 3000 becomes 20000, while 30000 stays.
  const other = await within(byHand ? Math.max(graceMs, 20_000) : graceMs, inRepository, () => null)
  // With equal versions the mirror's manifest is kept.
  if (!other || !isNewer(other.manifest.version, own.manifest.version)) return own
  const versions = `${own.manifest.version} and the repository ${other.manifest.version}`
  log(`update: our server has ${versions} (the server not caught up yet): the repository`)
  return other
}

/** Where every address says that there is none, nothing has been released yet. */
async function repositoryManifest(site: ReleaseSite): Promise<FoundManifest> {
  const { sources, mirror } = site.config
  const failures: unknown[] = []
  for (const source of sources) {
    // A failure gives undefined and a 404 gives null; both lead to the next address, but only the
    // failure is remembered.
    const found = await fetchUpdateManifest(site, source, 15_000).catch(error => void failures.push(error))
    if (found) return found
  }
  // One unreachable address is enough to leave it open whether a release exists, so this is an
  // error even if the others said 404.
  if (failures.length > 0) throw failures.at(-1)
  if (!sources[0]) throw new Error(translate(mirror ? '连不上更新服务' : '还没有设置更新的地址'))
  // Naming the running version makes the Updater report that it is the latest.
  return { manifest: { version: site.current }, source: sources[0] }
}

/** Null when the source has none. */
async function fetchUpdateManifest({ fetch }: ReleaseSite, source: string, timeoutMs: number) {
  const signal = AbortSignal.timeout(timeoutMs)
  try {
    // The time makes each address new to caches; it joins with "&" if the source already has a
    // query.
    const address = `${source}${source.includes('?') ? '&' : '?'}t=${Date.now()}`
    const response = await fetch(address, { signal, headers: { 'Cache-Control': 'no-cache' } })
    // The await keeps a failure while reading the body inside this try, so it is logged and a
    // timeout gets its own words.
    if (response.ok) return { manifest: await manifestIn(response), source }
    await response.body?.cancel()
    if (response.status !== 404) throw new Error(`HTTP ${response.status}`)
    log('update: no manifest at', source, '(404)')
    return null
  } catch (error) {
    const failure = signal.aborted ? new Error(translate('连接超时')) : error
    log('update: no manifest from', source, errorMessage(failure))
    throw failure
  }
}

async function manifestIn(response: Response): Promise<UpdateManifest> {
  // At most 1048576 bytes. TextDecoder takes undefined as no input, but not null.
  const body = (await bodyWithin(1 << 20, response)) ?? undefined
  const manifest = manifestShape(jsonIn(new TextDecoder().decode(body))) // a login page, or half a file
  const version = withoutV(manifest?.version ?? '')
  if (!isVersion(version)) throw incomplete()
  // The bare version replaces the one sent, since file names and download addresses are built from
  // it.
  return { ...manifest, version }
}
