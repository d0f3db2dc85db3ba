import { memo, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { useCopyFlag } from '../../content/copy-text'
import { Markdown } from '../../content/markdown/Markdown'
import { IconButton } from '../../kit/IconButton'
import { IconSwap } from '../../kit/IconSwap'
import { CheckIcon, CopyIcon, SummaryIcon } from '../../kit/icons'
import { Clamp, ClampToggle, useHeight } from '../Clamp'

interface AgentReportProps {
  text: string
  /** It is being written. */
  live: boolean
  idPrefix: string
}

/** A report is cut only where that hides more than a line or two. */
const longFrom = 340
const cutTo = 300

/** What an agent hands back at the end of a round. */
export const AgentReport = memo(function AgentReport({ text, live, idPrefix }: AgentReportProps) {
  const [content, height] = useHeight()
  const [expanded, setExpanded] = useState(false)
  const [copied, copy] = useCopyFlag(1600)
  const long = !live && height > longFrom
  return (
    <div className="agent-report">
      <header>
        <SummaryIcon />
        {translate('报告')}
        {!live && (
          <IconButton size="sm" tip={translate(copied ? '已复制' : '复制报告')} onClick={() => copy(text)}>
            <IconSwap on={copied} a={<CopyIcon />} b={<CheckIcon />} />
          </IconButton>
        )}
      </header>
      <Clamp cut={long && !expanded} height={long ? (expanded ? height : cutTo) : undefined}>
        <div ref={content}>
          <Markdown text={text} streaming={live} idPrefix={idPrefix} artifacts={false} />
        </div>
      </Clamp>
      {long && <ClampToggle open={expanded} onToggle={() => setExpanded(!expanded)} />}
    </div>
  )
})
