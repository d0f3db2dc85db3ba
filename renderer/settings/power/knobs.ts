import { type PowerMode, type PowerProfile, powerDefaults, powerKnobChoices } from '../../../shared/settings/power'
import type { Settings } from '../../../shared/settings/settings'
import { formatCount, translate } from '../../../shared/texts/translate'
import { updateSettings } from '../../state'

/** A value of a power mode that the settings offer to change. */
export type PowerKnob = keyof (typeof powerKnobChoices)['save']

interface KnobRow {
  knob: PowerKnob
  label: string
  hint: string | Record<PowerMode, string>
}

/** In the order in which they are listed. Texts to translate. */
export const knobRows: readonly KnobRow[] = [
  {
    knob: 'compactAt',
    label: '何时整理',
    hint: {
      full: '还没整理的对话超过这个长度时整理成摘要。「窗口八成」按每个模型自己的窗口算（在「模型服务」里能看到和修改）',
      save: '还没整理的对话超过这个长度时整理一次。越小越省 token；越大，原样发给模型的内容越多',
    },
  },
  {
    knob: 'steps',
    label: '普通对话最多步数',
    hint: '一条消息里，模型最多连续调用多少次工具（搜索、读网页、生成图片和视频等）',
  },
  {
    knob: 'workSteps',
    label: '文件夹任务最多步数',
    hint: '打开了本地文件夹，或者在网站上、电脑上办事时：读、改文件，运行命令，点一下、填一格，都算一步',
  },
  {
    knob: 'budget',
    label: '单次任务上限',
    hint: '一条消息引发的所有步骤累计超过这个 token 数时，先停下来问你要不要继续',
  },
  {
    knob: 'see',
    label: '把生成的图片和视频给模型看',
    hint: '能看图的模型会看到它做出来的图片，视频给它看几帧画面、时长和里面说的话，能据此评价和修改。每张图都按图片计 token',
  },
  {
    knob: 'check',
    label: '生成后自检',
    hint: '模型看一眼做出来的图（和不在后台生成的视频），手画坏、字乱码、比例不对这类明显问题，就改提示词重做，最多这么多次。要先打开上一项',
  },
  {
    knob: 'agents',
    label: '子智能体@@many',
    hint: '同时最多派出几个子智能体（其余的排队），每个单独花 token。种类、层数和用的模型在「设置 → 子智能体」',
  },
  {
    knob: 'computer',
    label: '操作电脑',
    hint: '能看图的模型可以看屏幕、动鼠标键盘，操作你允许的应用（设置 → 操作电脑）。每张截图都按图片计 token',
  },
]

export const isSwitch = (knob: PowerKnob) => knob === 'see' || knob === 'computer'

export function powerKnobText(knob: PowerKnob, value: number): string {
  const { zero, text = String } = knobTexts[knob]
  return value === 0 && zero ? translate(zero) : text(value)
}

const onOff = { zero: '关', text: () => translate('开') }

const knobTexts: Record<PowerKnob, { zero?: string; text?(value: number): string }> = {
  compactAt: { zero: '窗口八成', text: formatCount },
  budget: { zero: '不限', text: formatCount },
  check: { zero: '不检查', text: value => translate('{0} 次', value) },
  agents: { zero: '不用', text: value => translate('{0} 个', value) },
  see: onOff,
  computer: onOff,
  steps: {},
  workSteps: {},
}

export function knobValue({ power }: Pick<Settings, 'power'>, mode: PowerMode, knob: PowerKnob): number {
  return power.custom[mode][knob] ?? powerDefaults[mode][knob]
}

/** The values on offer, and one that was set by hand in the settings file. 0 stands for "as much as there is", so it is last. */
export function knobChoices(mode: PowerMode, knob: PowerKnob, value: number): number[] {
  const choices = powerKnobChoices[mode][knob]
  if (choices.includes(value)) return choices
  return [...choices, value].sort((a, b) => (a || Number.POSITIVE_INFINITY) - (b || Number.POSITIVE_INFINITY))
}

/**
 * Sets a value; without one, back to the default. That itself is not stored, so that it can change with the program.
 */
export function setPowerKnob(mode: PowerMode, knob: keyof PowerProfile, value?: number): void {
  updateSettings(settings => {
    const { [knob]: _, ...others } = settings.power.custom[mode]
    const own = value === undefined || value === powerDefaults[mode][knob] ? others : { ...others, [knob]: value }
    return { ...settings, power: { ...settings.power, custom: { ...settings.power.custom, [mode]: own } } }
  })
}
