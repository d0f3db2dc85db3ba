import { isQueued, type MessagePart, type ToolPart } from '../../../shared/chat/conversation'

/** Calls in a row, shown as one timeline, or a part that stands for itself. */
export type MessageBlock = StepsBlock | PartBlock

export interface StepsBlock {
  kind: 'steps'
  /** Id of its first call. */
  key: string
  items: StepItem[]
}

export interface PartBlock {
  kind: 'part'
  part: MessagePart
  /** Where the part stands among the variant's parts. */
  i: number
}

/** One row of a timeline. Pages read one after the other share one. */
export type StepItem = { kind: 'reads'; key: string; parts: ToolPart[] } | { kind: 'tool'; part: ToolPart; i: number }

/** Calls that are no steps: the plan, and the notes on what a task costs. */
const hiddenStepTools = new Set(['update_plan', 'budget_check', 'media_check'])

export function groupToolSteps(parts: MessagePart[]): MessageBlock[] {
  const blocks: MessageBlock[] = []
  let open: StepsBlock | undefined
  for (const [i, part] of parts.entries()) {
    if (part.type === 'tool' && !hiddenStepTools.has(part.name)) {
      if (!open) {
        open = { kind: 'steps', key: part.id, items: [] }
        blocks.push(open)
      }
      addStep(open.items, part, i)
    } else if (!(open && part.type === 'text' && part.text.trim() === '')) {
      open = undefined
      blocks.push({ kind: 'part', part, i })
    }
  }
  return blocks
}

function addStep(items: StepItem[], part: ToolPart, i: number): void {
  const last = items.at(-1)
  if (part.name !== 'fetch_url') items.push({ kind: 'tool', part, i })
  else if (last?.kind === 'reads') last.parts.push(part)
  else items.push({ kind: 'reads', key: part.id, parts: [part] })
}

/**
 * The calls that stand behind a question and have not begun. There may be dozens, for a folder full of photos, and the
 * question would be far above them.
 */
export function heldBack(items: StepItem[]): StepItem[] {
  const held = items.filter(item => partsOf(item).every(isQueued))
  const isAsked = items.some(item => partsOf(item).some(part => part.status === 'waiting' && !isQueued(part)))
  return isAsked && held.length > 2 ? held : []
}

function partsOf(item: StepItem): ToolPart[] {
  return item.kind === 'reads' ? item.parts : [item.part]
}
