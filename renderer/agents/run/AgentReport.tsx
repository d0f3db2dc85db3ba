import { memo } from 'react'
import { translate } from '../../../shared/texts/translate'
import { Markdown } from '../../content/markdown/Markdown'
import { CopyButton } from '../../content/texts/CopyButton'
import { SummaryIcon } from '../../kit/icons'
import { Clamp } from '../Clamp'

interface AgentReportProps {
  text: string
  /** The report is being written. */
  live: boolean
  idPrefix: string
}

/** A report is cut only where that hides more than a line or two. */
const longFrom = 340
const cutTo = 300

/** What an agent hands back at the end of a round. */
export const AgentReport = memo(function AgentReport({ text, live, idPrefix }: AgentReportProps) {
  return (
    <div className="agent-report">
      <header>
        <SummaryIcon />
        {translate('报告')}
        {!live && <CopyButton rich text={() => text} tip={translate('复制报告')} ms={1600} />}
      </header>
      <Clamp height={cutTo} above={live ? Infinity : longFrom}>
        <Markdown text={text} streaming={live} idPrefix={idPrefix} artifacts={false} />
      </Clamp>
    </div>
  )
})
