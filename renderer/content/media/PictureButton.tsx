import type { CSSProperties } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { ipcClient, openImageViewer } from '../../state'
import './PictureButton.css'

/** A place on a picture, as fractions of its width and height. */
export interface PictureMark {
  x: number
  y: number
}

interface PictureButtonProps {
  src: string
  /** Where in the picture something was or will be done. */
  mark?: PictureMark
  tip?: string
  className?: string
  style?: CSSProperties
}

/** A picture that opens in the viewer. */
export function PictureButton({ src, mark, tip = translate('查看大图'), className, style }: PictureButtonProps) {
  return (
    <button
      type="button"
      className={classNames('picture', className)}
      style={style}
      data-tip={tip}
      aria-label={tip}
      onClick={() => openImageViewer(src)}
    >
      <MarkedShot src={src} mark={mark} />
    </button>
  )
}

/** A picture of the screen with a ring around the marked place. */
export function MarkedShot({ src, mark, className }: Pick<PictureButtonProps, 'src' | 'mark' | 'className'>) {
  return (
    <span className={classNames('marked-shot', className)}>
      <img src={ipcClient.loadable(src)} alt="" loading="lazy" decoding="async" draggable={false} />
      {mark && <i style={{ left: `${mark.x * 100}%`, top: `${mark.y * 100}%` }} />}
    </span>
  )
}
