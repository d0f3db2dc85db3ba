import type { ReactNode } from 'react'
import { fieldsOf, valueText } from '../../../shared/basics/values'
import type { MessagePart, MessageVariant, ToolPart } from '../../../shared/chat/conversation'
import type { ToolName } from '../../../shared/tools/tool-facts'
import { MediaGenCard } from '../../generation'
import { flattenParts } from '../../state'

/** Their cards show each state that a file had. */
const fileMakers = new Set<string>(['make_file', 'make_slides'] satisfies ToolName[])
const mediaMakers = new Set<string>([
  'draw_figure',
  'edit_video',
  'make_subtitles',
  'render_animation',
] satisfies ToolName[])

/** The cards of all that an agent, and those that it has started, have made for the user. */
export function drawMade(run: MessageVariant | undefined, renderTool: (part: ToolPart) => ReactNode): ReactNode {
  const made = madeIn(run)
  if (made.length === 0) return null
  return made.map(part => {
    if (part.type === 'gen') return <MediaGenCard key={part.id} part={part} />
    return part.type === 'tool' && renderTool(part)
  })
}

function madeIn(run: MessageVariant | undefined): MessagePart[] {
  const parts = flattenParts(run?.parts ?? [])
  const files = new Map(parts.map(part => [fileName(part), part])) // the last state of each
  return parts.filter(part => {
    if (part.type === 'gen') return part.jobs.some(({ status }) => status !== 'error')
    const name = fileName(part)
    if (name) return files.get(name) === part
    return part.type === 'tool' && part.status === 'done' && mediaMakers.has(part.name)
  })
}

/** Empty for calls that made none. */
function fileName(part: MessagePart): string {
  if (part.type !== 'tool' || part.status !== 'done' || !fileMakers.has(part.name)) return ''
  const { name, src } = fieldsOf(part.meta)
  return src ? valueText(name) : ''
}
