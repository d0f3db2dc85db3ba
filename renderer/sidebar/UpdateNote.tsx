/*
 * Shows a small note when an update is ready to install, or when the program has just been
 * updated. The store alone decides whether there is news; the buttons restart, open the settings
 * or report the news as seen, and the note folds away once the store has none.
 */
import { translate } from '../../shared/texts/translate'
import type { UpdateState } from '../../shared/updates'
import { Button } from '../kit/Button'
import { IconButton } from '../kit/IconButton'
import { CloseIcon } from '../kit/icons'
import { Collapse } from '../kit/motion/Collapse'
import { useLingerValue } from '../kit/motion/use-linger'
import { installUpdateAndRestart, ipcClient, openSettings, useStore } from '../state'
import './UpdateNote.css'

/** A new version waits, or has just come. */
export function UpdateNote() {
  const update = useStore(state => state.update)
  // Null in every other phase, which closes the `Collapse`.
  const news = update && (update.phase === 'ready' || update.updated) ? update : null
  // Keeps the last news while the note folds up; drawn from `news`, it would be empty at once. If
  // an update is both ready and `updated`, the ready note wins.
  const shown = useLingerValue(news)
  return (
    <Collapse open={news !== null}>
      {shown && (
        <div className="update-note">{shown.phase === 'ready' ? <Ready {...shown} /> : <Fresh {...shown} />}</div>
      )}
    </Collapse>
  )
}

function Ready({ version = '' }: UpdateState) {
  return (
    <>
      <span>{translate('新版本 {0} 已准备好', version)}</span>
      <Button size="sm" data-tip={translate('重启 Tavrin，装上新版本')} onClick={() => void installUpdateAndRestart()}>
        {translate('重启')}
      </Button>
    </>
  )
}

function Fresh({ current }: UpdateState) {
  return (
    <>
      <span>{translate('已更新到 {0}', current)}</span>
      <Button
        size="sm"
        onClick={() => {
          // Looking at the news counts as having seen it, just like closing the note.
          openSettings('about')
          markSeen()
        }}
      >
        {translate('新内容')}
      </Button>
      <IconButton size="sm" tip={translate('知道了')} onClick={markSeen}>
        <CloseIcon />
      </IconButton>
    </>
  )
}

const markSeen = () => void ipcClient.updateSeen()
