import { translate } from '../../shared/texts/translate'
import { CopyButton } from './texts/CopyButton'
import './TaskIdChip.css'

/** A service's own number for a job, to be quoted to its support. */
export function TaskIdChip({ id }: { id: string }) {
  return (
    <span className="task-id">
      <span>{translate('任务编号')}</span>
      <code className="ell">{id}</code>
      <CopyButton text={() => id} tip={translate('复制任务编号，发给服务商的客服')} ms={1600} />
    </span>
  )
}
