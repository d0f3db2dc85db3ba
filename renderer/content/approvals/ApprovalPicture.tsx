import { translate } from '../../../shared/texts/translate'
import { ipcClient, openImageViewer } from '../../state'

/** The page or screen that an action is about, with its target marked. */
export function ApprovalPicture({ src }: { src: string }) {
  const tip = translate('查看大图')
  return (
    <button
      type="button"
      className="approve-picture"
      data-tip={tip}
      aria-label={tip}
      onClick={() => openImageViewer(src)}
    >
      <img src={ipcClient.loadable(src)} alt="" />
    </button>
  )
}
