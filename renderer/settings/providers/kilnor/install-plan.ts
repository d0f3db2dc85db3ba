/*
 * Works out what installing a size means on this computer before anything is started: whether it
 * can go ahead, what the texts around the button say, and which question is asked first. The check
 * supplies disk, memory and files already there, and the state tells a first install, a change of
 * size and a repair apart. Nothing is changed here; the result is a plain description for the
 * form.
 */
import {
  isSameSize,
  type KilnorCheckResult,
  type KilnorQuantization,
  type KilnorState,
  kilnorExtraDownloadGB,
  nominalRamGB,
  sizeKey,
} from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import type { ConfirmQuestion } from '../../../state'
import { kilnorModelName, quantizationLabel } from './texts'

/** What installing one size would take on this computer, and whether it can be done. */
export interface InstallPlan {
  possible: boolean
  /** The size takes the place of an installed one. */
  switching: boolean
  /** What stands under the folder. */
  space?: { text: string; bad: boolean }
  /** Beside the button. */
  note: string
  question: ConfirmQuestion
}

/**
 * Below `ram` the size can't run, and between that and the second bound it is tight. With 48 and
 * 96 as bounds, an amount of 64 is tight. A size without `ramAll` has 0 there and so is never
 * tight, save for the one model with a bound of its own.
 */
export function quantizationFit({ model, ram, ramAll = 0 }: KilnorQuantization, ramGB: number): 'ok' | 'tight' | 'no' {
  const amount = nominalRamGB(ramGB)
  if (amount < ram) return 'no'
  return amount < (model === 'IQ3_S' ? 90 : ramAll) ? 'tight' : 'ok'
}

/** Amounts of data, in GB. */
interface Amounts {
  /**
   * What is still to be fetched, extras included, and not the full size.
   */
  download: number
  /**
   * Files of this size that are already on disk, without the extras.
   */
  have: number
}

/** Besides the downloads: the engine, its packages, and what the setup makes of the model. */
const workingSpaceGB = 3

export function planInstall(size: KilnorQuantization, check: KilnorCheckResult, state: KilnorState): InstallPlan {
  const { freeGB, pathProblem, problems, root } = check
  const have = check.have[sizeKey(size)] ?? 0
  // Each part is held at zero by itself, so a surplus in one can't hide what the other lacks. If
  // 7.5 GB are left in all, the space needed is 10.5 and is rounded up to 11.
  const download = Math.max(0, size.download - have) + Math.max(0, kilnorExtraDownloadGB - check.extraHave)
  const needed = Math.ceil(download + workingSpaceGB)
  // Unknown free space doesn't stand in the way.
  const short = freeGB !== null && freeGB < needed
  const inUse = state.installed && isSameSize(size, state)
  // An engine that doesn't start tells the user to install it again, so that has to be possible.
  const repairing = inUse && state.phase === 'error'
  // A repair counts as an install, not as a change, and so gets the install question.
  const switching = state.installed && !repairing
  // The first entry that applies wins, so the order decides which obstacle the user hears of when
  // there are several.
  const obstacle = [
    pathProblem && translate('换一个路径只有英文的文件夹'),
    problems.some(({ blocking }) => blocking) && translate('先解决上面标出的问题'),
    short && translate('换一个空间够的盘'),
    inUse && !repairing && translate('现在用的就是这个大小'),
  ].find(Boolean)
  const space = pathProblem ?? (freeGB === null ? undefined : spaceText(freeGB, needed, have))
  // Too little memory forbids the install without a note of its own.
  return {
    possible: !obstacle && quantizationFit(size, check.ramGB) !== 'no',
    switching,
    space: space ? { text: space, bad: short || pathProblem !== undefined } : undefined,
    note: obstacle || downloadNote({ download, have }),
    question: (switching ? switchQuestion : installQuestion)(size, root, { download, have }),
  }
}

function spaceText(free: number, needed: number, have: number): string {
  if (free < needed) return translate('这里剩 {0} GB，不够（要约 {1} GB）', free, needed)
  if (have < 1) return translate('这里剩 {0} GB，要约 {1} GB', free, needed)
  return translate('这里剩 {0} GB，要约 {1} GB；已有 {2} GB 下好的模型文件会接着用', free, needed, Math.round(have))
}

/**
 * Less than 1 GB counts as nothing on either side, which covers small leftovers. With 7.5 to fetch
 * and 60.5 there, the note says 8 and 61.
 */
function downloadNote({ download, have }: Amounts): string {
  if (download < 1) return translate('模型文件已经下好了，不用重新下载')
  if (have < 1) return translate('约 {0} GB；下载可以随时停下，之后接着下', Math.round(download))
  return translate('还要下约 {0} GB，已有的 {1} GB 会接着用', Math.round(download), Math.round(have))
}

function switchQuestion(size: KilnorQuantization, root: string, { download, have }: Amounts): ConfirmQuestion {
  const title = translate('换成 {0}？', kilnorModelName(size))
  if (download < 1) {
    const message = translate(
      '{0} 的模型文件已经下好了，不用重新下载；现在这个大小的文件留着。换好后第一次加载时电脑可能会卡 1–3 分钟。',
      quantizationLabel(size),
    )
    return { title, message, okText: translate('换成这个大小') }
  }
  const message = translate(
    have < 1
      ? '会下载约 {0} GB 到「{1}」，现在这个大小的文件留着。下载可以随时停下，之后接着下。换好后第一次加载时电脑可能会卡 1–3 分钟。'
      : '会下载约 {0} GB 到「{1}」（已有 {2} GB 下好的会接着用），现在这个大小的文件留着。下载可以随时停下，之后接着下。换好后第一次加载时电脑可能会卡 1–3 分钟。',
    Math.round(download),
    root,
    Math.round(have),
  )
  return { title, message, okText: translate('开始下载') }
}

function installQuestion(size: KilnorQuantization, root: string, { download, have }: Amounts): ConfirmQuestion {
  const question = { title: translate('安装 Kilnor 和 {0}？', kilnorModelName(size)), okText: translate('开始安装') }
  if (download < 1) {
    const message = translate(
      '模型文件已经下好了（约 {0} GB），不用重新下载：只把 Kilnor 的程序和它自用的 Python 环境装到「{1}」。第一次加载模型时电脑可能会卡 1–3 分钟。',
      Math.round(have),
      root,
    )
    return { ...question, message }
  }
  const message = translate(
    have < 1
      ? '会下载约 {0} GB 到「{1}」，装一个 Kilnor 自用的 Python 环境（没有 Python 时先给你这个账户装一个）。下载可以随时停下，之后接着下。第一次加载模型时电脑可能会卡 1–3 分钟。'
      : '会下载约 {0} GB 到「{1}」（已有 {2} GB 下好的模型文件会接着用），装一个 Kilnor 自用的 Python 环境（没有 Python 时先给你这个账户装一个）。下载可以随时停下，之后接着下。第一次加载模型时电脑可能会卡 1–3 分钟。',
    Math.round(download),
    root,
    Math.round(have),
  )
  return { ...question, message }
}
