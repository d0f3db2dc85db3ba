/*
 * Builds the texts that the Kilnor settings show: names and descriptions of sizes, the hardware
 * found, and a download's size, speed, time left and sources. The functions keep no state and turn
 * plain values into strings, with their wording put through translate.
 */
import type { DownloadPlace, KilnorCheckResult, KilnorSize } from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import { joinFacts } from '../../../content/texts/join-facts'

/**
 * Only the coder family hides the model code; the other two show it.
 */
export function quantizationLabel({ model, family }: KilnorSize): string {
  return { qwen: model, coder: 'Coder', unsloth: translate('{0}（Unsloth）', model) }[family]
}

export function kilnorModelName(size: KilnorSize): string {
  return `Qwen3.8-Flash-Next ${quantizationLabel(size)}`
}

const descriptions: Record<string, string> = {
  IQ2_XS: '2 bit，快，质量好（官方推荐）',
  Q2_0: '2 bit，最快，质量比 IQ2_XS 略差',
  IQ3_XXS: '3 bit，质量更好，慢一些',
  IQ3_S: '约 3.5 bit，公开测试上和完整模型持平，最慢；64 GB 内存时要少开别的程序',
  'UD-IQ4_XS': '约 4 bit（Unsloth），质量在 IQ3_S 之上；内存不到 80 GB 时一部分要从硬盘读，会慢',
  IQ1_M: 'Coder：只留按代码挑的一半专家，32 GB 内存就够；写代码接近完整模型，别的（包括中文）弱一些',
}

export function quantizationDescription(model: string): string {
  return translate(descriptions[model] ?? '')
}

export function hardwareSummary({ gpu, ramGB }: KilnorCheckResult): string {
  // Video memory is counted in steps of 1024 and rounded: 24564 MB is 23.99, told as 24 GB.
  const card = gpu
    ? [gpu.name, translate('{0} GB 显存', Math.round(gpu.vramMB / 1024))]
    : [translate('没有找到独立显卡')]
  return joinFacts(...card, translate('{0} GB 内存', ramGB), gpu?.driver && translate('驱动 {0}', gpu.driver))
}

/** A size in the decimal units that downloads are told in. */
export function formatGB(bytes: number): string {
  // The decimal goes from 10 GB on: 4,250,000,000 bytes keep one, 12,300,000,000 become "12 GB".
  return `${(bytes / 1e9).toFixed(bytes >= 1e10 ? 0 : 1)} GB`
}

export function formatRate(bytesPerSecond: number): string {
  return `${(bytesPerSecond / 1e6).toFixed(bytesPerSecond >= 1e8 ? 0 : 1)} MB/s`
}

export function formatEta(ms: number): string {
  // Rounding comes before the split, so 3,580,000 ms is 60 minutes and reads as 1 hour, not as 60
  // minutes.
  const minutes = Math.round(ms / 60_000)
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60]
  if (minutes < 1) return translate('不到 1 分钟')
  if (hours === 0) return translate('约 {0} 分钟', minutes)
  return rest === 0 ? translate('约 {0} 小时', hours) : translate('约 {0} 小时 {1} 分钟', hours, rest)
}

export function downloadSourcesText(via: DownloadPlace[]): string {
  const [first = '', second] = via.map(({ name, proxy }) => name + (proxy ? translate('（经代理）') : ''))
  // Counts the connections of every place, though the text names two at most.
  const connections = via.reduce((sum, { conns }) => sum + conns, 0)
  return second
    ? translate('从 {0} 和 {1} 同时下载，共 {2} 条连接', first, second, connections)
    : translate('从 {0} 下载，{1} 条连接', first, connections)
}
