import { translate } from '../../../shared/texts/translate'
import { composerAttachBus, ipcClient, openImageEditor, openImageViewer, showToast } from '../../state'
import { importImageAttachment } from './import-image'
import './media.css'

/** Carries out a click on a picture, player or file card of an answer. False when it was none. */
export function handleMediaClick(target: Element): boolean {
  const src = target.closest<HTMLElement>('.media')?.dataset.src
  const action = src && actions.find(([selector]) => target.closest(selector))?.[1]
  if (!action) return false
  void action(src)
  return true
}

/** The first one that fits the place of the click is meant: a card's own button goes before the card. */
const actions: [selector: string, run: (src: string) => unknown][] = [
  ['[data-media-save]', saveMedia],
  ['[data-media-edit]', src => openImageEditor(src)],
  ['[data-media-ref]', attachPicture],
  ['[data-media-open]', openMedia],
  ['.md-img', openImageViewer],
]

async function saveMedia(src: string): Promise<void> {
  if (await ipcClient.saveAs(src)) showToast(translate('已保存'), 'success')
}

async function openMedia(src: string): Promise<void> {
  if (!(await ipcClient.openFile(src))) showToast(translate('没有找到可以打开这个文件的程序'), 'error')
}

async function attachPicture(src: string): Promise<void> {
  const picture = await importImageAttachment(src, translate('参考图'))
  if (!picture) {
    showToast(translate('无法读取这张图片'), 'error')
    return
  }
  composerAttachBus.emit({ atts: [picture] })
  showToast(translate('已添加到输入框，描述想怎么改即可'), 'success')
}
