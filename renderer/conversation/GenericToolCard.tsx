import { memo } from 'react'
import type { ToolPart } from '../../shared/conversation'
import { translate } from '../../shared/texts/translate'
import { ToolStep } from '../content/steps/ToolStep'
import { ToolIcon } from '../kit/icons'

export const GenericToolCard = memo(function GenericToolCard({ part }: { part: ToolPart }) {
  return (
    <ToolStep part={part} icon={<ToolIcon />} verb={translate('调用 {0}', part.name)}>
      {part.status === 'error' && <p className="tool-text">{part.meta?.error || translate('执行失败')}</p>}
    </ToolStep>
  )
})
