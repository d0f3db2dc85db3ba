/*
 * Draws a tool call under the tool's bare name, with the failure text inside the step, and is
 * drawn again only when its part changes.
 */
import { memo } from 'react'
import type { ToolPart } from '../../shared/conversation'
import { translate } from '../../shared/texts/translate'
import { stepFailure } from '../content/steps/step-failure'
import { ToolStep } from '../content/steps/ToolStep'
import { ToolIcon } from '../kit/icons'

export const GenericToolCard = memo(function GenericToolCard({ part }: { part: ToolPart }) {
  return (
    <ToolStep part={part} icon={<ToolIcon />} verb={translate('调用 {0}', part.name)}>
      {stepFailure(part)}
    </ToolStep>
  )
})
