/*
 * Finds model files that are already on this computer, so that the check can count them as
 * downloaded. It gathers candidate folders from the chosen root, its neighbours, and the engine's
 * own settings, and measures each one that looks like a data folder. Per model size the best
 * single folder counts; amounts from different folders are not added up.
 */
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { shape } from '../../../../shared/basics/shape'
import {
  type KilnorCheckResult,
  type KilnorQuantization,
  kilnorExtraDownloadGB,
  kilnorModelFolder,
  kilnorQuantizations,
  sizeKey,
} from '../../../../shared/models/kilnor'
import { readJsonFile } from '../../../shell'
import { anyName, isSameDrive, listSubfolders, sumFileSizes } from '../disk'
import { dataFolder } from '../folders'

type ModelData = Pick<KilnorCheckResult, 'have' | 'extraHave'>

/** How much earlier installs have downloaded, also those made by hand: the engine's setup takes it over. */
export async function findExistingModelData(root: string, installedRoot?: string): Promise<ModelData> {
  const found: ModelData = { have: {}, extraHave: 0 }
  for (const folder of await placesToLook(root, installedRoot)) {
    if (!(await listSubfolders(folder)).some(name => name === 'models' || name === 'mtp')) continue
    const sameDrive = await isSameDrive(folder, root)
    for (const size of kilnorQuantizations) {
      const gb = await usableGB(folder, size, sameDrive)
      // The figure is capped at the size of the download, so 70 GB found for a model of 58.4 GB
      // counts as 58.4.
      if (gb > (found.have[sizeKey(size)] ?? 0)) found.have[sizeKey(size)] = Math.min(size.download, tenths(gb))
    }
    const extra = sameDrive ? Math.min(kilnorExtraDownloadGB, tenths(await extraGB(folder))) : 0
    found.extraHave = Math.max(found.extraHave, extra)
  }
  return found
}

/** On the same drive even half a file can be moved. On another one the model is used where it lies, if it is whole. */
async function usableGB(folder: string, size: KilnorQuantization, sameDrive: boolean): Promise<number> {
  // On the same drive "a.gguf", "a.gguf.part" and "a.gguf.tavrin.part" all count; elsewhere only
  // the first form does.
  const names = sameDrive ? /\.gguf((\.tavrin)?\.part)?$/i : /\.gguf$/i
  const gb = (await sumFileSizes(join(folder, 'models', kilnorModelFolder(size)), names)) / 1e9
  // A model of 60 GB on another drive needs at least 57 GB there, or it counts as nothing.
  return sameDrive || gb >= size.download * 0.95 ? gb : 0
}

async function extraGB(folder: string): Promise<number> {
  const tensors = await sumFileSizes(join(folder, 'mtp'), anyName, 3)
  return (tensors + (await sumFileSizes(join(folder, 'models'), /^mmproj.*\.gguf$/i, 1))) / 1e9
}

const tenths = (gb: number) => Math.round(gb * 10) / 10

async function placesToLook(root: string, installedRoot?: string): Promise<Set<string>> {
  const { data_dir, installs = [] } = readKilnorOwnSettings()
  // Looks inside the root and beside it, then one level deeper in whatever was found, which
  // reaches an install kept within a folder such as "kilnor by hand".
  const near = (await Promise.all([root, dirname(resolve(root))].map(namedKilnorIn))).flat()
  const deeper = (await Promise.all(near.map(namedKilnorIn))).flat()
  const folders = [
    dataFolder(root),
    data_dir,
    ...installs,
    installedRoot && dataFolder(installedRoot),
    ...near,
    ...deeper,
  ]
  // Each candidate is tried both as a data folder and as an install that contains one. Resolving
  // the paths first lets the set drop duplicates.
  return new Set(folders.flatMap(folder => (folder ? [resolve(folder), resolve(dataFolder(folder))] : [])))
}

async function namedKilnorIn(folder: string): Promise<string[]> {
  return (await listSubfolders(folder)).filter(name => /^kilnor/i.test(name)).map(name => join(folder, name))
}

interface OwnSettings {
  data_dir?: string
  installs?: string[]
}

/** The engine notes for itself where it was installed. */
function readKilnorOwnSettings(): OwnSettings {
  const { TAVRIN_KILNOR_SETTINGS, APPDATA, XDG_CONFIG_HOME } = process.env
  const folder =
    process.platform === 'win32'
      ? join(APPDATA || join(homedir(), 'AppData', 'Roaming'), 'Kilnor')
      : join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'kilnor')
  const stored = readJsonFile(TAVRIN_KILNOR_SETTINGS || join(folder, 'settings.json'))
  return shape.record<OwnSettings>({}, { data_dir: shape.text, installs: shape.list(shape.text) })(stored) ?? {}
}
