/*
 * Builds the context menu for a right-clicked place from three independent groups: link, media and
 * text. A helper returns an empty array when the place has nothing for it, and the groups are then
 * joined with separators. Nothing is remembered between calls; the click handlers keep the page,
 * link or source they were built with.
 */
import type { MenuItem, MenuPlace, Page, Platform } from '../../../desktop'
import { isWebAddress } from '../../../shared/basics/addresses'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { log } from '../log'
import type { MediaSources } from '../media/media-source'
import { tellUser } from '../pages/tell-user'

type Services = { platform: Pick<Platform, 'clipboard' | 'dialogs' | 'shell'>; media: MediaSources }

/** The menu for the place that the user clicked with the right button; empty where nothing can be done. */
export function pageMenu(page: Page, place: MenuPlace, services: Services): MenuItem[] {
  // Empty groups must go before the separators are placed, so that index 0 is the first group with
  // items and the menu can't open with a separator.
  const groups = [linkItems(place, services.platform), mediaItems(page, place, services), textItems(page, place)]
  return groups
    .filter(group => group.length > 0)
    .flatMap((group, i) => (i === 0 ? group : [{ separator: true }, ...group]))
}

function linkItems({ link }: MenuPlace, { shell, clipboard }: Services['platform']): MenuItem[] {
  if (!link || !isWebAddress(link)) return []
  return [
    { label: translate('在浏览器中打开链接'), click: () => void shell.openAddress(link) },
    { label: translate('复制链接'), click: () => void clipboard.writeText(link) },
  ]
}

function mediaItems(page: Page, { x, y, media }: MenuPlace, { platform, media: sources }: Services): MenuItem[] {
  if (!media) return []
  const { kind, src } = media
  // Handles its own failure by logging it and telling the user, so the click handler can drop the
  // promise.
  const save = () =>
    sources.saveAs(src).catch((error: Error) => {
      log('save media failed:', error)
      return tellUser({ platform, mainWindow: () => page.window }, translate('保存失败：{0}', error.message), '')
    })
  // Copying a picture goes by its position on the page, saving and opening by its source.
  return [
    ...(kind === 'image' ? [{ label: translate('复制图片'), click: () => void page.copyPictureAt(x, y) }] : []),
    { label: translate('另存为…'), click: () => void save() },
    ...(src.startsWith(attachmentUrl(''))
      ? [{ label: translate('用系统程序打开'), click: () => void sources.open(src) }]
      : []),
  ]
}

function textItems(page: Page, { editable, can, selection }: MenuPlace): MenuItem[] {
  const item = (label: string, command: Parameters<Page['edit']>[0], enabled = true): MenuItem => ({
    label,
    enabled,
    click: () => page.edit(command),
  })
  // Read-only text offers copying only with a selection; an editable field lists all commands and
  // disables those that can't be done now.
  if (!editable) return selection ? [item(translate('复制'), 'copy')] : []
  return [
    item(translate('撤销'), 'undo', can.undo),
    item(translate('重做'), 'redo', can.redo),
    { separator: true },
    item(translate('剪切'), 'cut', can.cut),
    item(translate('复制'), 'copy', can.copy),
    item(translate('粘贴'), 'paste', can.paste),
    { separator: true },
    item(translate('全选'), 'selectAll'),
  ]
}
