import { translate } from '../../../shared/texts/translate'
import { Collapse } from '../../kit/Collapse'
import { LocalModelIcon } from '../../kit/icons'
import { useLingerValue } from '../../kit/use-linger'

/** Names the local model that reads for this conversation, if one does. */
export function MixedModeChip({ model }: { model?: string }) {
  const shown = useLingerValue(model)
  return (
    <Collapse open={model !== undefined}>
      <p className="mixed-chip" data-tip={translate('本机模型读网页、写摘要，只把要点交给对话的模型')}>
        <LocalModelIcon />
        {translate('混合模式')}
        <code className="ell">{shown}</code>
      </p>
    </Collapse>
  )
}
