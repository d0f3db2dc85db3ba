import type { KeyboardEvent } from 'react'
import { translate } from '../../../shared/texts/translate'
import { byOnePress } from '../../kit/one-press'
import { allowFromWeb, openImageEditor, openImageViewer, showToast } from '../../state'
import { attachPicture } from './attach-picture'
import { loadableMediaHtml } from './media-html'
import { openFile } from './open-file'
import { saveFile } from './save-file'
import './media.css'

/** Carries out a click on a picture, player or file card of an answer, a double click once. False when it was none. */
export function handleMediaClick(target: Element, click: { detail: number }): boolean {
  const medium = target.closest<HTMLElement>('.media')
  const src = medium?.dataset.src
  const action = src && actions.find(([selector]) => target.closest(selector))?.[1]
  if (!action) return false
  byOnePress(() => void action(src, medium))(click)
  return true
}

/** Pictures and file cards stand in running text, where no real button can hold them. */
export function pressByKey(event: KeyboardEvent) {
  const { target, key } = event
  if ((key !== 'Enter' && key !== ' ') || !(target instanceof HTMLElement) || target.role !== 'button') return
  event.preventDefault()
  target.click()
}

/** The first one that fits the place of the click is meant: a card's own button goes before the card. */
const actions: [selector: string, run: (src: string, medium: HTMLElement) => unknown][] = [
  ['[data-media-load]', loadFromWeb],
  ['[data-media-save]', src => saveFile(src)],
  ['[data-media-edit]', src => openImageEditor(src)],
  ['[data-media-ref]', referTo],
  ['[data-media-open]', (src, { dataset }) => openFile(src, dataset.label)],
  ['.md-img', openImageViewer],
]

/** The card stays until there is something to see. */
async function loadFromWeb(src: string, card: HTMLElement): Promise<void> {
  if (card.ariaBusy) return
  allowFromWeb(src)
  const nodes = document.createRange().createContextualFragment(loadableMediaHtml(src, card.dataset.label))
  const medium = nodes.querySelector<HTMLImageElement | HTMLMediaElement>('img, video, audio')
  if (!medium) return
  card.ariaBusy = 'true'
  try {
    await new Promise((ready, failed) => {
      medium.onload = medium.onloadedmetadata = ready
      medium.onerror = failed
    })
    const isFocused = document.activeElement === card
    card.replaceWith(nodes)
    if (isFocused) medium.focus({ preventScroll: true })
  } catch {
    allowFromWeb(src, false)
    card.ariaBusy = null
    showToast(translate('文件已经不在了，或者下载不下来'), 'error')
  }
}

async function referTo(src: string): Promise<void> {
  if (await attachPicture(src)) showToast(translate('已添加到输入框，描述想怎么改即可'), 'success')
}
