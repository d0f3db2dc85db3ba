/*
 * Draws a call of a server's tool as a step that opens to its arguments, its error and the text it
 * returned. Title, server and tool come from the card data first; the name in the call fills in
 * where that data lacks them. Progress shows while the call runs, and pictures stand below the
 * step without opening it. ServerCall also serves the step that loads tools.
 */
import { memo } from 'react'
import { ellipsize } from '../../../shared/basics/values'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { McpToolMeta } from '../../../shared/tools/tool-cards'
import { PictureButton } from '../../content/media/PictureButton'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgs } from '../../content/steps/tool-args'
import { McpIcon } from '../../kit/icons'
import { ScrollingText } from '../../kit/ScrollingText'
import { wasStopped } from '../../state'
import { mcpArgGist, splitMcpToolName } from './mcp-call'
import './mcp.css'

/** A call of a tool that one of the user's servers brings. */
export const McpCallCard = memo(function McpCallCard({ part }: { part: ToolPart }) {
  const { status } = part
  const meta = toolMeta<McpToolMeta>(part, 'mcp')
  const name = splitMcpToolName(part.name)
  const args = parseToolArgs(part.args)
  const running = status === 'running'
  const images = meta?.images ?? []
  // Stays empty for a stopped call, although its status can be "error" too.
  const error = status === 'error' && !wasStopped(part) ? mcpError(part, meta) : ''
  // Beside an error, the text is shown only if the tool reported the failure itself: with isError
  // and "HTTP 403" both appear, while for another failure the text is left out.
  const returned = (!error || meta?.isError) && meta?.text
  // Nothing opens while the call runs. Pictures do not count here, as they are visible anyway.
  const hasDetail = !running && (Object.keys(args).length > 0 || Boolean(meta?.text) || error !== '')
  return (
    <ToolStep
      part={part}
      className="mcp"
      icon={<McpIcon />}
      verb={meta?.title || meta?.tool || name.tool}
      detail={<ServerCall server={meta?.server || name.server} gist={mcpArgGist(args)} />}
      status={running && meta?.progress ? <McpProgress text={meta.progress} /> : undefined}
      result={images.length > 0 && translate('{0} 张图', images.length)}
      below={
        images.length > 0 && (
          <div className="mcp-shots">
            {images.map((src, i) => (
              <PictureButton key={src} src={src} className="mcp-shot" style={{ '--i': i }} />
            ))}
          </div>
        )
      }
    >
      {hasDetail && (
        <>
          <McpArgList args={args} />
          {error && <p className="tool-text">{error}</p>}
          {returned && <ScrollingText className="terminal">{returned}</ScrollingText>}
        </>
      )}
    </ToolStep>
  )
})

function mcpError(part: ToolPart, meta: McpToolMeta | undefined): string {
  // A recorded error goes first; the general words only tell whether the tool reported the failure
  // or the call did not get through.
  return part.meta?.error || translate(meta?.isError ? '工具报告了错误' : '执行失败')
}

/** Which server does it, and the words that tell the call from others. */
export function ServerCall({ server, gist }: { server: string; gist: string }) {
  // Without a server no empty label is left before the gist.
  return (
    <>
      {server && <span className="mcp-server">{server}</span>}
      {ellipsize(gist, 90)}
    </>
  )
}

function McpProgress({ text }: { text: string }) {
  return <span className="mcp-progress">{ellipsize(text, 28)}</span>
}

function McpArgList({ args }: { args: Record<string, unknown> }) {
  const entries = Object.entries(args)
  // An empty list element would otherwise be drawn when only an error or a text is there.
  if (entries.length === 0) return null
  // Strings stand without quotes and keep their own line breaks; other values become JSON, so [1]
  // takes three lines.
  return (
    <dl className="mcp-args">
      {entries.map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{typeof value === 'string' ? value : JSON.stringify(value, null, 1)}</dd>
        </div>
      ))}
    </dl>
  )
}
