/*
 * Puts a level into words for one model: a translated sentence on what it means and, where there
 * is one, the value that the request carries. The sentence depends first on the kind of profile
 * and only then on the level; the value is read from the request body that the profile holds for
 * that level.
 */
import type { EffortLevel, EffortProfile } from '../../../shared/models/effort'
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

/**
 * The table by level is reached only by models with real steps; for the other kinds its wording
 * would promise differences that don't exist.
 */
function meaningOf({ kind }: EffortProfile, level: EffortLevel, isLocal: boolean): string {
  if (kind === 'none') return isLocal ? '这个模型不会深度思考' : '这个模型不会深度思考，直接回答'
  if (kind === 'always') return '这个模型每次都会先思考，想多久由它自己决定'
  if (kind === 'toggle') return level === 'none' ? '关闭思考，直接回答' : '打开思考（这个模型只能开或关）'
  return effortDescriptions[level]
}

function nativeNote({ kind, fields }: EffortProfile, level: EffortLevel): string | undefined {
  const body = fields[level]?.body
  if (!body || kind === 'toggle') return undefined
  const { thinking, output_config, enable_thinking, thinking_budget, reasoning, think } = body
  // A budget comes first, as it says more than a bare mode: 24,576 tokens read as 25k. A budget of
  // 0 counts as none and falls through.
  const tokens = thinking?.budget_tokens ?? thinking_budget
  if (tokens) return translate('最多约 {0}k tokens', Math.round(tokens / 1000))
  if (output_config) return `effort · ${output_config.effort}`
  if (thinking) return `thinking · ${thinking.type}`
  // Compared with undefined so that an explicit `false` is shown too.
  if (think !== undefined) return `think · ${think}`
  const effort = body.reasoning_effort ?? reasoning?.effort
  if (effort) return `reasoning_effort · ${effort}`
  return enable_thinking ? translate('不设上限') : undefined
}
