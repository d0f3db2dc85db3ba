/*
 * Shows the slides one at a time in a modal, with paging by buttons, keys or a press on the
 * picture, and with ways to save or open the file. It holds no position: each way of paging calls
 * `onGo`, and the owner hands the new `at` back. The keys listen on the window only while the
 * viewer is open.
 */
import { translate } from '../../../shared/texts/translate'
import type { SlidesToolMeta } from '../../../shared/tools/tool-cards'
import { openFile } from '../../content/media/open-file'
import { saveFile } from '../../content/media/save-file'
import { Button } from '../../kit/Button'
import { IconButton } from '../../kit/IconButton'
import { CloseIcon, DownloadIcon, LeftIcon, OpenOutsideIcon, RightIcon } from '../../kit/icons'
import { Modal } from '../../kit/layers/Modal'
import { useWindowKeys } from '../../kit/use-window-keys'
import { DeckImage } from './DeckImage'
import { SpokenSlide } from './SpokenSlide'

interface DeckViewerProps {
  meta: SlidesToolMeta
  pictures: string[]
  open: boolean
  at: number
  /** Beyond the ends it stays at them. */
  onGo(index: number): void
  onClose(): void
}

/** Slides on the whole window, one after the other. */
export function DeckViewer({ meta, pictures, open, at, onGo, onClose }: DeckViewerProps) {
  // `pictures` may lack slides that `meta.previews` holds as blanks, so the number for SpokenSlide
  // is looked up there: with previews ["a", "", "c"] and `at` 1, "c" is slide 3, though the
  // counter reads 2 / 2.
  const { src = '', name, ratio = 16 / 9 } = meta
  usePagingKeys(open, at, pictures.length, onGo)
  // A press on the stage closes the viewer only if it hit the stage itself; those bubbling up from
  // the picture or the buttons are ignored. The picture asks for the next slide even on the last
  // one, where `onGo` stays put.
  return (
    <Modal open={open} onClose={onClose} className="slides-viewer">
      <h2 hidden>{meta.title || name}</h2>
      <SpokenSlide src={src} number={(meta.previews?.indexOf(pictures[at] ?? '') ?? at) + 1} />
      <div className="deck-viewer-stage" onClick={event => event.target === event.currentTarget && onClose()}>
        <IconButton tip={translate('上一页')} disabled={at === 0} onClick={() => onGo(at - 1)}>
          <LeftIcon weight="bold" />
        </IconButton>
        <div className="deck-viewer-picture" style={{ '--ratio': ratio }} onClick={() => onGo(at + 1)}>
          <DeckImage src={pictures[at] ?? ''} />
        </div>
        <IconButton tip={translate('下一页')} disabled={at === pictures.length - 1} onClick={() => onGo(at + 1)}>
          <RightIcon weight="bold" />
        </IconButton>
      </div>
      <div className="deck-viewer-bar">
        <span className="num">
          {at + 1} / {pictures.length}
        </span>
        <Button variant="ghost" size="sm" onClick={() => saveFile(src, name)}>
          <DownloadIcon />
          {translate('另存为 PPT')}
        </Button>
        <Button variant="ghost" size="sm" onClick={() => openFile(src, name)}>
          <OpenOutsideIcon />
          {translate('用 PowerPoint 打开')}
        </Button>
        <IconButton tip={translate('关闭')} onClick={onClose}>
          <CloseIcon />
        </IconButton>
      </div>
    </Modal>
  )
}

/**
 * The infinite steps are cut to the first and last slide by the clamp in usePagingKeys. No step is
 * 0, so a falsy lookup there means a key that doesn't page.
 */
const steps: Record<string, number> = {
  ArrowRight: 1,
  ArrowDown: 1,
  PageDown: 1,
  ' ': 1,
  Enter: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
  PageUp: -1,
  Backspace: -1,
  Home: -Infinity,
  End: Infinity,
}

function usePagingKeys(open: boolean, at: number, count: number, go: (index: number) => void): void {
  const onKey = (event: KeyboardEvent) => {
    const step = steps[event.key]
    const target = event.target instanceof Element ? event.target : null
    if (!step || target?.matches('input')) return // the user searches for something over it
    // A button that was reached with Tab is pressed with these.
    const pressesButton = event.key === ' ' || event.key === 'Enter'
    // Arrow keys still page while a button has the focus; only the two pressing keys are left to
    // it.
    if (pressesButton && target?.closest('button')) return
    // Keeps the browser from also scrolling on keys such as Space or Page Down.
    event.preventDefault()
    // At index 2 of 10, End gives Infinity, cut to 9, and Home gives -Infinity, raised to 0.
    go(Math.max(0, Math.min(count - 1, at + step)))
  }
  useWindowKeys(onKey, { enabled: open })
}
