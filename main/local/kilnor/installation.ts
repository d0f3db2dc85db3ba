/*
 * Keeps account of one installed engine: a JSON record on the disk, and what the engine's folders
 * show about it. The constructor reads the record and the launch configuration at once, but the
 * other sizes are listed by `lookAgain`, since that means walking folders. `installed` asks the
 * disk at every read, whereas `record`, `projection` and `others` are remembered values. After
 * `keep`, `lookAgain` is what brings the latter two in line with the new record.
 */
import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { shape } from '../../../shared/basics/shape'
import {
  hasSpeedProjection,
  isSameSize,
  type KilnorProjection,
  type KilnorSize,
  type KilnorSizeOnDisk,
  kilnorQuantizations,
} from '../../../shared/models/kilnor'
import { deleteFile, log, readJsonFile, writeFileAtomic } from '../../shell'
import { anyName, sumFileSizes } from './disk'
import { launchConfigName, quantizationFolders } from './folders'

export interface KilnorInstallRecord extends KilnorSize {
  root: string
  /** The folder of this version. */
  dir: string
  /** The release's tag. */
  version: string
  port: number
}

const usualPort = 8080

/**
 * The environment variable wins, then the record, then 8080. A variable that is unset or no number
 * gives NaN, which falls through just as 0 does.
 */
export function kilnorPort(record?: KilnorInstallRecord): number {
  return Number(process.env.TAVRIN_KILNOR_PORT) || record?.port || usualPort
}

const { text, number, or } = shape
const recordShape = shape.record<KilnorInstallRecord>({
  dir: text,
  model: text,
  family: text,
  root: or(text, ''),
  version: or(text, ''),
  port: or(number, usualPort),
})

/** What an install has left on the disk. */
export class Installation {
  /** Stays when its files are gone, such as on a drive that is not plugged in. */
  record: KilnorInstallRecord | undefined
  /**
   * Undefined while nothing is installed; otherwise it tells whether the family can have the
   * vector and whether the launch configuration carries it.
   */
  projection: KilnorProjection | undefined
  others: KilnorSizeOnDisk[] = []

  constructor(private readonly file: string) {
    const record = recordShape(readJsonFile(file))
    // A record that names no root gets the folder above `dir`, because the folders of the sizes
    // are looked up from the root.
    this.record = record && { ...record, root: record.root || dirname(record.dir) }
    this.readProjection()
  }

  /** The record, while the engine is really there. */
  get installed(): KilnorInstallRecord | undefined {
    const { record } = this
    const needed = record ? ['setup.py', launchConfigName(record)].map(name => join(record.dir, name)) : []
    // Without a record the list is empty and `every` answers true, but then `record` itself is
    // undefined, so the answer is still right.
    return needed.every(existsSync) ? record : undefined
  }

  keep(record: KilnorInstallRecord): void {
    // The file is written first: if that throws, the record in memory still matches the one on the
    // disk.
    writeFileAtomic(this.file, JSON.stringify(record, null, 1))
    this.record = record
  }

  /** The engine's own files stay. */
  forget(): void {
    deleteFile(this.file)
    this.record = undefined
    this.projection = undefined
    this.others = []
  }

  /** The user may have deleted or edited files meanwhile. */
  async lookAgain(): Promise<void> {
    this.readProjection()
    const { installed } = this
    this.others = installed ? await listOtherQuantizations(installed) : []
  }

  /** Deletes the files of a size. False for the one in use. */
  async drop(size: KilnorSize): Promise<boolean> {
    const { installed } = this
    // Besides the size in use, a size that is not in the table is refused, so the folders to
    // delete are derived from known sizes alone.
    if (!installed || isSameSize(size, installed) || !kilnorQuantizations.some(row => isSameSize(row, size)))
      return false
    // A folder that can't be removed is logged and the next one is still tried. True therefore
    // means that the deletion was carried through, and the new look at the disk shows what is
    // left.
    for (const folder of quantizationFolders(installed.root, size)) {
      await rm(folder, { recursive: true, force: true }).then(
        () => log('kilnor: removed', folder),
        error => log('kilnor: could not remove', folder, error),
      )
    }
    await this.lookAgain()
    return true
  }

  private readProjection(): void {
    const { installed } = this
    if (!installed) this.projection = undefined
    else if (!hasSpeedProjection(installed.family)) this.projection = 'unsupported'
    else this.projection = carriesVector(readLaunchConfig(installed)) ? 'on' : 'missing'
  }
}

async function listOtherQuantizations(installed: KilnorInstallRecord): Promise<KilnorSizeOnDisk[]> {
  const found: KilnorSizeOnDisk[] = []
  for (const { model, family } of kilnorQuantizations.filter(size => !isSameSize(size, installed))) {
    let bytes = 0
    for (const folder of quantizationFolders(installed.root, { model, family })) {
      bytes += await sumFileSizes(folder, anyName, Number.POSITIVE_INFINITY)
    }
    // Remains of up to 1 GB, such as a download broken off early, are not listed as a size. 600 MB
    // is left out, and 17.6e9 bytes are shown as 18.
    if (bytes > 1e9) found.push({ model, family, gb: Math.round(bytes / 1e9) })
  }
  return found
}

/** The engine's own file. It holds more than this. */
interface LaunchConfig {
  args?: unknown[]
  vision?: unknown
  sampling?: Record<string, unknown>
}

const launchConfigShape = shape.record<LaunchConfig>({}, { args: shape.list(arg => arg), sampling: shape.record() })

/**
 * Reads the file anew on each call, so an edit by the user counts from the next call on.
 */
export function readLaunchConfig(at: KilnorSize & { dir: string }): LaunchConfig | undefined {
  return launchConfigShape(readJsonFile(join(at.dir, launchConfigName(at))))
}

/** The model runs with the vector that removes refusals. */
export function carriesVector(config: LaunchConfig | undefined): boolean {
  // A configuration that is missing or has no `args` counts as running without the vector.
  return config?.args?.includes('--control-vector-scaled') ?? false
}

export function installedHasVision(record: KilnorInstallRecord): boolean {
  const config = readLaunchConfig(record)
  // Without a readable configuration, vision is assumed. Otherwise either sign is enough: a truthy
  // `vision`, or `mmproj` anywhere in the arguments, which `String` joins with commas so that
  // flags and paths are searched alike.
  return !config || Boolean(config.vision) || String(config.args).includes('mmproj')
}
