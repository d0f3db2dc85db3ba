/** A kind of sub-agent while it is edited, and what can be chosen for it. */
import type { AgentKindDraft, AgentKindEntry } from '../../../shared/agents'
import { modelLabel } from '../../../shared/models/model-labels'
import type { ModelChoice } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import type { SelectOption } from '../../kit/forms/Select'

/** Every field as its control holds it; an empty text stands for none. */
export interface KindForm {
  /**
   * An empty text can't be saved: the settings test finds the save button disabled once this holds
   * only a space.
   */
  name: string
  description: string
  prompt: string
  /**
   * May hold names that agentToolChoices lacks, such as 'mcp__git__log' from a file; draftOf
   * passes them on as they are.
   */
  tools: string[]
  model: string
  effort: NonNullable<AgentKindEntry['effort']> | ''
  /**
   * Held as text so that the field can be empty; draftOf turns it into a number.
   */
  maxTurns: string
  background: boolean
  memory: NonNullable<AgentKindEntry['memory']> | ''
  worktree: boolean
}

/**
 * Fills each missing field with its empty value, so no argument at all gives a blank form. The
 * kind's file and source are not carried over, which is why draftOf takes the file from its
 * caller.
 */
export function formOf(kind: Partial<AgentKindEntry> = {}): KindForm {
  const { name = '', description = '', prompt = '', tools = [], model = '', background = false } = kind
  return {
    name,
    description,
    prompt,
    tools,
    model,
    effort: kind.effort ?? '',
    maxTurns: String(kind.maxTurns ?? ''),
    background,
    memory: kind.memory ?? '',
    worktree: kind.isolation === 'worktree',
  }
}

/**
 * Undoes formOf: a field at its empty value gets no key in the draft at all. Name and description
 * are trimmed, while the prompt keeps its spaces and line breaks.
 */
export function draftOf(form: KindForm, file: string | undefined): AgentKindDraft {
  const { tools, model, effort, background, memory, prompt } = form
  // An empty text becomes 0 and one that is no number becomes NaN. Neither is above 0, so both
  // leave maxTurns out, while '1234' is saved as 1234.
  const maxTurns = Number(form.maxTurns)
  return {
    ...(file && { file }),
    name: form.name.trim(),
    description: form.description.trim(),
    ...(tools.length > 0 && { tools }),
    ...(model && { model }),
    ...(effort && { effort }),
    ...(maxTurns > 0 && { maxTurns }),
    ...(background && { background }),
    ...(memory && { memory }),
    ...(form.worktree && { isolation: 'worktree' }),
    prompt,
  }
}

/** The tools on offer, by the name that a definition file has for each. */
export const agentToolChoices: Record<string, string> = {
  Read: '读文件',
  Glob: '找文件',
  Grep: '搜内容',
  Write: '写文件',
  Edit: '改文件',
  Bash: '运行命令',
  WebSearch: '联网搜索',
  WebFetch: '读网页',
  TodoWrite: '计划',
  Skill: '技能',
  Agent: '子智能体',
  'mcp__*': 'MCP 工具',
  generate_image: '做图',
  generate_video: '做视频',
  make_slides: '做幻灯片',
  browser: '浏览器',
  computer: '操作电脑',
}

export function modelChoices(models: ModelChoice[], current: string): SelectOption[] {
  const families = ['sonnet', 'opus', 'haiku'].map(value => ({
    value,
    label: value,
    desc: translate('这个系列里最新的'),
  }))
  // The value is the model's id without its provider, so an id that two providers share is listed
  // once, under the first of them.
  const configured = models.map(({ provider, model: { id } }) => ({
    value: id,
    label: modelLabel(id, provider.id),
    desc: provider.name,
  }))
  return choicesWith(current, [...families, ...configured])
}

export function agentEffortChoices(current: KindForm['effort']): SelectOption<KindForm['effort']>[] {
  const levels = ['low', 'medium', 'high', 'xhigh', 'max'] as const
  return choicesWith(
    current,
    levels.map(value => ({ value, label: value })),
  )
}

/** Each value once. One that a file names and nobody offers is kept, so that saving doesn't lose it. */
function choicesWith<Value extends string>(
  current: Value | '',
  offered: SelectOption<Value>[],
): SelectOption<Value | ''>[] {
  // The current value comes last, so that an offered option with the same value wins and keeps its
  // proper label. Only an unknown value is left to show as its raw text.
  const all = [{ value: '' as const, label: translate('和对话一样') }, ...offered, { value: current, label: current }]
  // With 'opus' as the current value, the offered option is at index 2 and the added one further
  // down; findIndex gives 2 for both, so the added one goes.
  return all.filter((option, i) => all.findIndex(({ value }) => value === option.value) === i)
}

/**
 * Doesn't go through choicesWith, whose empty option reads "same as the conversation"; here an
 * empty value means that nothing is remembered.
 */
export function memoryChoices(): SelectOption<KindForm['memory']>[] {
  return [
    { value: '', label: translate('不记') },
    { value: 'user', label: translate('所有项目共用'), desc: translate('存在 Tavrin 的数据目录里') },
    { value: 'project', label: translate('按项目'), desc: translate('存在项目的 .claude/agent-memory 里，可以进 git') },
    { value: 'local', label: translate('按项目，只在本机'), desc: translate('存在项目里，但不进 git') },
  ]
}
