/*
 * Collects what speaks for or against installing into a folder: platform, the card with the most
 * video memory, RAM, free disk space, the path's spelling and model data found there. The hardware
 * facts are gathered first, since both the recommended size and the list of problems are worked
 * out from them. Problems come back as translated texts marked blocking or not, and a path problem
 * is reported separately.
 */
import { homedir } from 'node:os'
import { join, parse, resolve } from 'node:path'
import { type KilnorCheckResult, nominalRamGB, recommendedKilnorSize } from '../../../../shared/models/kilnor'
import type { GraphicsCard, HardwareInfo } from '../../../../shared/models/local-models'
import { translate } from '../../../../shared/texts/translate'
import { samePath } from '../../../shell'
import { nvidiaTools } from '../../hardware'
import { freeDiskGB } from '../disk'
import type { KilnorEngine } from '../engine'
import { runCommand } from '../programs'
import { findExistingModelData } from './model-data'

type Known = Pick<KilnorEngine, 'codePage' | 'installation'>
type Computer = Pick<KilnorCheckResult, 'platform' | 'gpu' | 'ramGB'>
type Card = NonNullable<Computer['gpu']>

/** Looks at the computer and at a folder to install into. Writes nothing. */
export async function checkKilnorRequirements(
  root: string,
  { gpus, ramMB }: Pick<HardwareInfo, 'gpus' | 'ramMB'>,
  known: Known,
): Promise<KilnorCheckResult> {
  // Copied first, because sort would reorder the caller's list. With no cards, largest is
  // undefined and gpu becomes null, which problemsOf reports as blocking.
  const [largest] = [...gpus].sort((a, b) => b.vramMB - a.vramMB)
  const computer: Computer = {
    platform: process.platform,
    gpu: largest ? await describeCard(largest) : null,
    ramGB: Number(process.env.TAVRIN_KILNOR_RAM_GB) || Math.round(ramMB / 1024),
  }
  return {
    ...computer,
    recommended: recommendedKilnorSize(computer.ramGB),
    problems: problemsOf(computer),
    root,
    freeGB: Number(process.env.TAVRIN_KILNOR_FREE_GB) || (await freeDiskGB(root)),
    pathProblem: await pathProblemOf(root, known),
    ...(await findExistingModelData(root, known.installation.record?.root)),
  }
}

/**
 * The first match wins, so the order counts. A name that fits no row becomes 'other', which
 * problemsOf treats like having no card.
 */
const vendors: [Card['vendor'], RegExp][] = [
  ['nvidia', /nvidia|geforce|rtx|gtx|quadro|tesla/i],
  ['amd', /radeon|amd/i],
  ['intel', /intel|arc/i],
]

async function describeCard({ name, vramMB }: GraphicsCard): Promise<Card> {
  const vendor = vendors.find(([, words]) => words.test(name))?.[0] ?? 'other'
  return { name, vramMB, vendor, driver: vendor === 'nvidia' ? await nvidiaDriverVersion() : undefined }
}

/**
 * Tries the tools in turn and takes the first that exits with 0 and prints a plain version. One
 * line is enough, even if several cards are listed. Undefined means not known, and problemsOf then
 * skips its driver check.
 */
async function nvidiaDriverVersion(): Promise<string | undefined> {
  for (const tool of nvidiaTools(process.platform)) {
    const { code, out } = await runCommand(tool, ['--query-gpu=driver_version', '--format=csv,noheader'], 5000)
    const version = out.split('\n')[0]?.trim() ?? ''
    if (code === 0 && /^\d+(\.\d+)*$/.test(version)) return version
  }
  return undefined
}

export function problemsOf({ platform, gpu, ramGB }: Computer): KilnorCheckResult['problems'] {
  const problems: KilnorCheckResult['problems'] = []
  const block = (text: string) => problems.push({ text, blocking: true })
  if (platform !== 'win32' && platform !== 'linux') block(translate('Kilnor 只能在 Windows 和 Linux 上运行'))
  if (!gpu || gpu.vendor === 'other') {
    block(translate('没有找到能用的独立显卡：Kilnor 要 NVIDIA RTX 20 系以上，或者较新的 AMD 显卡'))
  } else if (gpu.vendor === 'intel') {
    block(translate('Intel 显卡的 Kilnor 还在试验，Tavrin 没有接上，请用 NVIDIA 或 AMD 显卡'))
  }
  // Only the major number counts: '572.16' gives 572 and blocks, '580.65' gives 580 and passes.
  if (gpu?.driver && Number.parseInt(gpu.driver, 10) < 580) {
    block(
      translate('NVIDIA 驱动要 580 或更新（现在是 {0}）：先到 NVIDIA 官网或 GeForce Experience 里更新驱动', gpu.driver),
    )
  }
  // The limits lie below the round sizes, so a card reporting 8188 MB isn't refused: it is shown
  // as 8 GB with a mere note. 6144 MB blocks, 12288 MB passes silently.
  if (gpu && gpu.vramMB < 11_500) {
    const gb = Math.round(gpu.vramMB / 1024)
    if (gpu.vramMB < 7500) block(translate('显存只有 {0} GB，Kilnor 至少要 8 GB', gb))
    else problems.push({ text: translate('显存 {0} GB：能跑，但比 12 GB 以上的卡慢不少', gb), blocking: false })
  }
  if (nominalRamGB(ramGB) < 32) block(translate('内存只有 {0} GB，Kilnor 至少要 32 GB', ramGB))
  return problems
}

async function pathProblemOf(root: string, { codePage, installation: { installed } }: Known) {
  // Until the code page has been read, needsAsciiPath would object to any non-ASCII path on
  // Windows, even under UTF-8.
  await codePage.known
  if (!codePage.needsAsciiPath(root)) return undefined
  if (installed && samePath(root, installed.root)) return codePage.problemWith(root)
  return translate(
    '路径里有中文等非英文字符：Kilnor 在这台电脑上打不开这样的路径，模型会加载不了。换一个只有英文字母和数字的文件夹，比如 {0}',
    join(process.platform === 'win32' ? parse(resolve(root)).root : homedir(), 'Kilnor'),
  )
}
