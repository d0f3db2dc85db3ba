/*
 * Shows the plan from a call's arguments as Markdown once the call is done, with its first line as
 * the detail from the start.
 */
import { memo } from 'react'
import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { Markdown } from '../../content/markdown/Markdown'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgs, textArg } from '../../content/steps/tool-args'
import { PlanIcon } from '../../kit/icons'
import { stepWords } from './step-words'

/** The plan that a teammate hands in before it changes anything. It can be read nowhere else. */
export const PlanHandoffCard = memo(function PlanHandoffCard({ part, idPrefix }: { part: ToolPart; idPrefix: string }) {
  // Trimmed so that the first line has text for the detail: '# Fix login' shows as 'Fix login'.
  const plan = textArg(parseToolArgs(part.args), 'plan').trim()
  // Until then the line opens to nothing, or to the error if the call failed.
  const handedIn = part.status === 'done'
  return (
    <ToolStep
      part={part}
      icon={<PlanIcon />}
      verb={translate(handedIn ? '交出了计划' : '交出计划')}
      detail={plan.split('\n', 1)[0]?.replace(/^[#\s]+/, '')}
    >
      {handedIn ? (
        <div className="agent-report">
          <Markdown text={plan} streaming={false} idPrefix={idPrefix} artifacts={false} />
        </div>
      ) : (
        stepWords(part, '')
      )}
    </ToolStep>
  )
})
