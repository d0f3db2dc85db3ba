import { type EffortLevel, type EffortProfile, effortValue, thinkingBudgets } from '../../../shared/models/effort'
import { translate } from '../../../shared/texts/translate'

export interface EffortDescription {
  text: string
  /** What the service is told. */
  native?: string
}

const effortDescriptions: Record<EffortLevel, string> = {
  none: '直接回答，最快',
  low: '稍微想一下再答',
  medium: '日常的难题够用',
  high: '多花些时间，答得更稳',
  xhigh: '复杂推理、长代码',
  max: '不计时间，全力以赴',
}

/** What a level means for a model. */
export function effortDescription(profile: EffortProfile, level: EffortLevel, isLocal: boolean): EffortDescription {
  const native = nativeNote(profile, level)
  return { text: translate(meaningOf(profile, level, isLocal)), ...(native && { native }) }
}

function meaningOf({ kind }: EffortProfile, level: EffortLevel, isLocal: boolean): string {
  if (kind === 'none') return isLocal ? '这个模型不会深度思考' : '这个模型不会深度思考，直接回答'
  if (kind === 'always') return '这个模型每次都会先思考，想多久由它自己决定'
  if (kind === 'toggle') return level === 'none' ? '关闭思考，直接回答' : '打开思考（这个模型只能开或关）'
  return effortDescriptions[level]
}

function nativeNote(profile: EffortProfile, level: EffortLevel): string | undefined {
  const value = effortValue(profile, level)
  if (profile.kind === 'levels') return value && `reasoning_effort · ${value}`
  if (profile.kind === 'adaptive') return value && `${level === 'none' ? 'thinking' : 'effort'} · ${value}`
  if ((profile.kind !== 'budget' && profile.kind !== 'qwen') || level === 'none') return undefined
  if (profile.kind === 'qwen' && level === 'max') return translate('不设上限')
  return translate('最多约 {0}k tokens', Math.round(thinkingBudgets[level] / 1000))
}
