import type { KeyboardEvent } from 'react'
import { translate } from '../../../shared/texts/translate'
import { openImageEditor, openImageViewer, showToast } from '../../state'
import { attachPicture } from './attach-picture'
import { openFile } from './open-file'
import { saveFile } from './save-file'
import './media.css'

/** Carries out a click on a picture, player or file card of an answer. False when it was none. */
export function handleMediaClick(target: Element): boolean {
  const src = target.closest<HTMLElement>('.media')?.dataset.src
  const action = src && actions.find(([selector]) => target.closest(selector))?.[1]
  if (!action) return false
  void action(src)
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
const actions: [selector: string, run: (src: string) => unknown][] = [
  ['[data-media-save]', src => saveFile(src)],
  ['[data-media-edit]', src => openImageEditor(src)],
  ['[data-media-ref]', referTo],
  ['[data-media-open]', openFile],
  ['.md-img', openImageViewer],
]

async function referTo(src: string): Promise<void> {
  if (await attachPicture(src)) showToast(translate('已添加到输入框，描述想怎么改即可'), 'success')
}
