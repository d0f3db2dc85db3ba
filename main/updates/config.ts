import { facts } from '../../desktop'

/** Where the maker publishes: the address of `latest.json` on their own service, and "owner/name" on GitHub. */
const maker = { manifest: '', repository: '' }

/** Where newer versions are looked for and how often, and what this copy of the program is. */
export interface UpdateConfig {
  /** A practice site stands in for the maker's, and a copy that runs from source behaves like a packaged one. */
  testMode: boolean
  /** This copy looks for updates by itself. */
  armed: boolean
  /** The maker's own service. It is asked first, and may lag behind the repository. */
  mirror: string
  /** The repository's manifest at several addresses. */
  sources: string[]
  /** Where the user downloads by hand. */
  page: string
  /** This system in a manifest's files, as "win32-x64". */
  key: string
  runtime: string
  graceMs: number
  firstCheckMs: number
  everyMs: number
  retryMs: number
  /** What would be started is written into this file instead. */
  dryRun: string
  /** The file that a swap replaces. */
  archive: string | null
  exe: string
  exeArgs: string[]
}

export function updateConfig(env: NodeJS.ProcessEnv, { manifest, repository } = maker): UpdateConfig {
  const practice = (env.TAVRIN_UPDATE_URL ?? '').split(',').flatMap(address => address.trim() || [])
  const testMode = practice.length > 0
  return {
    testMode,
    armed: testMode || facts.packaged,
    mirror: env.TAVRIN_UPDATE_MIRROR ?? (testMode ? '' : manifest),
    sources: testMode || !repository ? practice : mirrorsOf(repository),
    page: repository && `https://github.com/${repository}`,
    key: (testMode && env.TAVRIN_UPDATE_KEY) || `${facts.platform}-${facts.arch}`,
    runtime: (testMode && env.TAVRIN_UPDATE_ELECTRON) || facts.runtime.version,
    graceMs: Number(env.TAVRIN_UPDATE_GRACE) || 8000,
    firstCheckMs: Number(env.TAVRIN_UPDATE_DELAY) || 20_000,
    everyMs: Number(env.TAVRIN_UPDATE_EVERY) || 30 * 60_000,
    retryMs: Number(env.TAVRIN_UPDATE_RETRY) || 15 * 60_000,
    dryRun: env.TAVRIN_UPDATE_DRYRUN ?? '',
    archive: facts.archive,
    exe: facts.execPath,
    exeArgs: facts.packaged ? [] : process.argv.slice(1, 2),
  }
}

function mirrorsOf(repository: string): string[] {
  return [
    `https://raw.githubusercontent.com/${repository}/main/latest.json`,
    ...['cdn', 'fastly', 'gcore'].map(host => `https://${host}.jsdelivr.net/gh/${repository}@main/latest.json`),
    `https://github.com/${repository}/releases/latest/download/latest.json`,
  ]
}
