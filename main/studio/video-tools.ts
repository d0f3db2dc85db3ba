import { translate } from '../../shared/texts/translate'
import type { FunctionTool, ToolResult } from '../../shared/tool'
import type { VideoToolMeta } from '../../shared/tool-cards'
import { messageOf } from '../../shared/values'
import { log } from '../shell'
import { renderAnimationTool } from './animation/animation-tool'
import { renderAnimationDef } from './animation/declaration'
import { editVideoDef } from './edit/declaration'
import { editVideo } from './edit/edit-video'
import { describeStudioError } from './studio-errors'
import { StudioCancelled } from './studio-window'
import { makeSubtitlesDef } from './subtitles/declaration'
import { makeSubtitles } from './subtitles/make-subtitles'
import { type VideoContext, videoToolError } from './tool-context'

interface VideoTool {
  declaration: FunctionTool
  op: VideoToolMeta['op']
  /** What it throws is put into words for it. */
  run(args: Record<string, unknown>, context: VideoContext): Promise<ToolResult>
}

const videoTools: VideoTool[] = [
  { declaration: editVideoDef, op: 'edit', run: editVideo },
  { declaration: makeSubtitlesDef, op: 'subs', run: makeSubtitles },
  { declaration: renderAnimationDef, op: 'animate', run: renderAnimationTool },
]

export function videoToolDefs({ animOnly }: { animOnly: boolean }): FunctionTool[] {
  return videoTools.filter(({ op }) => !animOnly || op === 'animate').map(({ declaration }) => declaration)
}

/** Never throws. */
export async function runVideoTool(
  name: string,
  args: Record<string, unknown> | null,
  context: VideoContext,
): Promise<ToolResult> {
  const tool = videoTools.find(({ declaration }) => declaration.function.name === name)
  if (!tool) return videoToolError('edit', translate('未知工具 {0}', name), `Unknown tool: ${name}`)
  const { op, run } = tool
  if (!args) {
    const text = 'Error: the arguments were not valid JSON. Call the tool again with valid JSON arguments.'
    return videoToolError(op, translate('参数格式有误'), text)
  }
  try {
    return await run(args, context)
  } catch (error) {
    if (context.signal.aborted || error instanceof StudioCancelled) return videoToolError(op, translate('已停止'))
    const message = messageOf(error)
    log('video tool failed:', name, message)
    return videoToolError(op, describeStudioError(message), `Error: ${message}`)
  }
}
