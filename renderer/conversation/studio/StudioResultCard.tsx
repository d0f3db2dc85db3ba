/*
 * Shows a finished video, GIF or animation with its facts, a way to save it, and a button that
 * takes it back or restores it. Taking back deletes nothing: it sets a flag in the meta of the
 * part, in the chat the card was made in, and the card changes when that meta comes back as props.
 * An edit with a known original can also be compared side by side, which swaps the plain player
 * for the paired one. Whether it compares is state of this card alone and is not saved.
 */
import { useState } from 'react'
import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { VideoToolMeta } from '../../../shared/tools/tool-cards'
import { formatBytes } from '../../content/files/file-kinds'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { CompareIcon, UndoIcon } from '../../kit/icons'
import { ipcClient, patchVideoMeta } from '../../state'
import { ResultBar } from '../results/ResultBar'
import { ComparePlayer } from './ComparePlayer'
import { useChat } from './use-chat'
import './studio.css'

interface StudioResultCardProps {
  part: ToolPart
  meta: VideoToolMeta
  /**
   * Handed over apart from the meta, where it is optional: the card is only drawn when there is
   * something to play.
   */
  src: string
}

/** A finished video with its player. Taken back it stays here, but the model no longer uses it. */
export function StudioResultCard({ part, meta, src }: StudioResultCardProps) {
  // While the chat is being answered a result can't be taken back, but one already taken back can
  // be restored.
  const { convId, busy } = useChat()
  const [comparing, setComparing] = useState(false)
  const { op, before, undone = false, transparent, w, h, note } = meta
  // A video element does not play a GIF, so it is drawn as an image and offers no comparison.
  const isGif = /\.gif$/i.test(src)
  // Undefined hides the comparison and its button: for animations, for GIFs, and for a result that
  // was taken back.
  const original = op === 'edit' && !undone && !isGif ? before : undefined
  const toggleUndone = () => {
    // Without a chat there is nowhere to keep the flag, so the result stays as it is.
    if (convId !== null) patchVideoMeta(convId, part, { undone: !undone })
    // Otherwise restoring the result would bring the comparison back by itself.
    setComparing(false)
  }
  // Until the size is known, 16 by 9 is assumed. A video of 640 by 360 gives 1.78, and the stage
  // is twice as wide, 3.56, while comparing.
  const ratio = w && h ? w / h : 16 / 9
  return (
    <div
      className={classNames('result studio-card', undone && 'undone', transparent && 'alpha')}
      // Two of them stand side by side when they are compared.
      style={{ '--ratio': comparing ? 2 * ratio : ratio }}
    >
      {comparing && original ? (
        <ComparePlayer before={original} after={src} ratio={ratio} />
      ) : (
        <div className="result-stage">
          {isGif ? (
            <img src={ipcClient.loadable(src)} alt="" />
          ) : (
            <video
              src={ipcClient.loadable(src) + (op === 'animate' ? tellingMoment(meta) : '')}
              controls
              preload="metadata"
            />
          )}
        </div>
      )}
      <ResultBar
        facts={[meta.format, meta.bytes ? formatBytes(meta.bytes) : undefined]}
        src={meta.file || src}
        name={meta.name}
        saveTip={translate(transparent ? '另存为（透明背景的 MOV）' : '另存为')}
      >
        {original && (
          <Button
            variant="ghost"
            size="sm"
            className={comparing ? 'on' : undefined}
            aria-pressed={comparing}
            data-tip={translate('和原视频并排播放')}
            onClick={() => setComparing(!comparing)}
          >
            <CompareIcon />
            {translate('对比')}
          </Button>
        )}
        <Button
          variant="ghost"
          size="sm"
          disabled={busy && !undone}
          data-tip={translate(undone ? '恢复这个结果' : '撤销：之后不再用这个结果')}
          onClick={toggleUndone}
        >
          <UndoIcon />
          {translate(undone ? '恢复' : '撤销')}
        </Button>
      </ResultBar>
      {note && <p className="result-note">{note}</p>}
    </div>
  )
}

/** An animation often begins with nothing: until it plays, a moment further in is shown. */
function tellingMoment({ duration = 2 }: VideoToolMeta): string {
  // The address fragment makes the player start at this time. An animation of 2 seconds, also
  // assumed when the duration is missing, shows 0.90; from about 2.67 seconds on the limit of 1.20
  // holds.
  return `#t=${Math.min(1.2, 0.45 * duration).toFixed(2)}`
}
