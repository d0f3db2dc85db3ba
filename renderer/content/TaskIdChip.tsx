import { translate } from '../../shared/texts/translate'
import { IconButton } from '../kit/IconButton'
import { CheckIcon, CopyIcon } from '../kit/icons'
import { useCopyFlag } from './copy-text'
import './TaskIdChip.css'

/** A service's own number for a job, to be quoted to its support. */
export function TaskIdChip({ id }: { id: string }) {
  const [copied, copy] = useCopyFlag(1600)
  return (
    <span className="task-id">
      <span>{translate('任务编号')}</span>
      <code className="ell">{id}</code>
      <IconButton
        size="sm"
        tip={copied ? translate('已复制') : translate('复制任务编号，发给服务商的客服')}
        onClick={() => copy(id)}
      >
        {copied ? <CheckIcon weight="bold" /> : <CopyIcon />}
      </IconButton>
    </span>
  )
}
