/*
 * Shows a single picture in a modal, with a bar to edit, refer to, download or close it. The
 * store's `viewer` holds its source, and null closes the modal. Picture and bar are drawn from a
 * lingering copy of that source, so they stay while the modal goes away.
 */
import { useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { attachPicture } from '../content/media/attach-picture'
import { loadableMedium } from '../content/media/loadable-media'
import { Picture } from '../content/media/Picture'
import { saveFile } from '../content/media/save-file'
import { useAction } from '../content/use-action'
import { Button } from '../kit/Button'
import { IconButton } from '../kit/IconButton'
import { CloseIcon, DownloadIcon, EditIcon, ReferIcon } from '../kit/icons'
import { Modal } from '../kit/layers/Modal'
import { useLingerValue } from '../kit/motion/use-linger'
import { openImageEditor, openImageViewer, useStore } from '../state'
import './ImageViewer.css'

const close = () => openImageViewer(null)

/** One picture, as large as the window allows. */
export function ImageViewer() {
  const viewer = useStore(state => state.viewer)
  const src = useLingerValue(viewer)
  return (
    <Modal open={viewer !== null} onClose={close} className="viewer" label={translate('查看图片')}>
      {src && <ShownPicture key={src} src={src} />}
      {src && <ViewerBar src={src} />}
    </Modal>
  )
}

/**
 * The caller keys this by `src`, so `broken` starts anew with each picture and one failure doesn't
 * hide the next. A click on the picture closes the viewer.
 */
function ShownPicture({ src }: { src: string }) {
  const [broken, setBroken] = useState(false)
  if (broken) return <p className="viewer-broken">{translate('无法读取这张图片')}</p>
  return <Picture src={loadableMedium(src)} alt="" onClick={close} onError={() => setBroken(true)} />
}

/**
 * Works with the plain `src`; only the picture shown above goes through `loadableMedium`.
 */
function ViewerBar({ src }: { src: string }) {
  const { run } = useAction()
  const refer = () =>
    run(async () => {
      // Closes only once the picture was attached. Otherwise the viewer stays open and the user
      // can try again.
      if (await attachPicture(src)) close()
    })
  return (
    <div className="viewer-bar">
      <Button variant="primary" size="sm" onClick={() => openImageEditor(src)}>
        <EditIcon />
        {translate('标记并修改')}
      </Button>
      <Button variant="ghost" size="sm" onClick={refer}>
        <ReferIcon />
        {translate('引用')}
      </Button>
      <Button variant="ghost" size="sm" onClick={() => saveFile(src)}>
        <DownloadIcon />
        {translate('下载')}
      </Button>
      <IconButton tip={translate('关闭')} onClick={close}>
        <CloseIcon />
      </IconButton>
    </div>
  )
}
