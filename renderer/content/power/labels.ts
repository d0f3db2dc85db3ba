import type { ContextWindow } from '../../../shared/models/context-window'
import type { PowerMode } from '../../../shared/settings/power'

/** Texts to translate. */
export const powerModeLabels: Record<PowerMode, string> = { save: '省 token', full: '全力' }

/** How we know a model's context window. */
export const contextSourceLabels: Record<ContextWindow['from'], string> = {
  set: '你填的',
  learned: '实测',
  service: '服务商提供',
  known: '按型号',
  guess: '估计',
}
