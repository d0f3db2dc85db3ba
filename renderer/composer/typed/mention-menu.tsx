/*
 * Offers the attached media in a menu while an "@" name is being typed, and swaps the typed
 * fragment for the full mention of the chosen item. On each render the text and the caret give a
 * query, the query filters the items into rows, and the rows feed both the key handling and the
 * popup, so a key and a click end in the same insert. The only state kept is the position of an
 * "@" whose menu was closed. The caller has to route its key events through the returned
 * onKeyDown, and can call insert while no menu is open.
 */
import { type RefObject, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { mediaMentionLabel, mentionOf } from '../../content/mentions/mention-words'
import { AddIcon, AudioIcon, VideoIcon } from '../../kit/icons'
import { ipcClient } from '../../state'
import { pickFiles } from '../attachments/attachments'
import { focusText, writeText } from '../field/write-text'
import { filterMentionItems, type MentionItem, mentionQueryAt } from './mentions'
import { TypedMenu } from './TypedMenu'
import { useTypedList } from './typed-list'
import './mention-menu.css'

interface MentionMenuOptions {
  field: RefObject<HTMLTextAreaElement | null>
  text: string
  /** Null while nothing can be named: the field has no focus, something is selected, or the model makes no videos. */
  caret: number | null
  items: MentionItem[]
}

/** After an "@" the media that the text can name. */
export function useMentionMenu({ field, text, caret, items }: MentionMenuOptions) {
  const [dismissed, setDismissed] = useState(-1)
  const found = caret === null ? null : mentionQueryAt(text, caret)
  // Reset while rendering, so that a later "@" at the same position opens the menu again. A null
  // caret is left out: losing the focus does not bring a closed menu back.
  if (!found && caret !== null && dismissed !== -1) setDismissed(-1)
  const query = found && found.start !== dismissed ? found : null
  const rows = query ? filterMentionItems(items, query.query) : []

  const insert = (item: MentionItem) => {
    // With no open query the start is undefined, and insertMention falls back to the end of the
    // selection.
    if (field.current) insertMention(field.current, item, query?.start)
  }
  const dismiss = () => setDismissed(query?.start ?? -1)
  const list = useTypedList({ place: query?.start ?? null, rows, onPick: insert, onDismiss: dismiss })
  const menu = query && (
    <TypedMenu
      field={field}
      at={query.start}
      label={translate('引用素材')}
      head={translate(items.length ? '引用素材' : '还没有素材')}
      foot={translate('↑↓ 选择 · Enter 插入 · Esc 关闭')}
      rows={rows}
      list={list}
      onPick={insert}
      none={
        items.length ? (
          <p className="typed-none">{translate('没有对得上的素材')}</p>
        ) : (
          <AddMedia
            onClick={() => {
              // The "@" stays in the text, so without this the menu would still be open for it.
              dismiss()
              pickFiles()
            }}
          />
        )
      }
    >
      {item => (
        <>
          <MentionThumb item={item} />
          <span className="mention-name">{mediaMentionLabel(item)}</span>
          <span className="mention-file ell">{item.chip.name}</span>
        </>
      )}
    </TypedMenu>
  )
  return { menu, insert, onKeyDown: list.onKeyDown }
}

function AddMedia({ onClick }: { onClick(): void }) {
  return (
    <button type="button" className="typed-row mention-add" onClick={onClick}>
      <AddIcon />
      <span>
        {translate('先添加参考图片、视频或音频')}
        <small>{translate('点这里、粘贴或拖进来，按顺序就是图片1、视频1、音频1…')}</small>
      </span>
    </button>
  )
}

function MentionThumb({ item: { chip } }: { item: MentionItem }) {
  // Without a preview a video shows its icon instead.
  const src = chip.preview && ipcClient.loadable(chip.preview)
  return (
    <span className="mention-thumb">
      {chip.kind === 'image' && <img src={src} alt="" draggable={false} />}
      {chip.kind === 'video' && (src ? <video src={src} preload="metadata" muted /> : <VideoIcon />)}
      {chip.kind === 'audio' && <AudioIcon />}
    </span>
  )
}

/** In place of what is typed from `start` on; else where the caret is, apart from the word before it. */
function insertMention(field: HTMLTextAreaElement, item: MentionItem, start = field.selectionEnd): void {
  const { value, selectionEnd } = field
  const typed = start < selectionEnd
  const before = value.slice(0, start)
  const space = !typed && /\S$/.test(before) ? ' ' : ''
  const added = `${before}${space}${mentionOf(item)} `
  focusText(field)
  // The mention brings its own space, so one space at the start of the rest is dropped; two would
  // stand there otherwise.
  writeText(field, added + value.slice(selectionEnd).replace(/^ /, ''))
  focusText(field, added.length)
}
