/*
 * Lets the user mark a picture in a modal and describe the change, then hands both to the
 * composer. The store's `editor` opens and closes it. Head, stage and keys all work on one
 * `MarkLayer`, which changes in place; after each change it is put into the kept form. Finishing
 * turns picture and layer into attachments, emits them with the prompt, drops the form and closes.
 */
import { useMemo, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { useAction } from '../content/use-action'
import { Button } from '../kit/Button'
import { useKeptForm } from '../kit/forms/use-kept-form'
import { Modal } from '../kit/layers/Modal'
import { useLingerValue } from '../kit/motion/use-linger'
import {
  composerAttachBus,
  getStoreState,
  openImageEditor,
  type PictureToEdit,
  showFailure,
  showToast,
  useStore,
} from '../state'
import { EditorHead } from './EditorHead'
import { MarkStage } from './MarkStage'
import { MarkLayer, type MarkTool } from './mark-layer'
import { markedAttachments } from './marked-picture'
import { useDecodedPicture } from './use-decoded-picture'
import { useEditorKeys } from './use-editor-keys'
import './ImageMarkEditor.css'

/**
 * Leaves the kept form alone, so prompt and marks can be found again under the same `src`.
 */
const close = () => openImageEditor(null)

/** Where the user marks what a model shall change in a picture, and says how. */
export function ImageMarkEditor() {
  const editor = useStore(state => state.editor)
  // `open` follows the store at once, but the content follows this value, so the modal isn't
  // emptied while it goes away.
  const shown = useLingerValue(editor)
  // Lives above the keyed `Editor`, so the size outlasts a change of picture, whereas the tool
  // starts as the brush again.
  const [brush, setBrush] = useState(48)
  return (
    <Modal open={editor !== null} onClose={close} className="editor">
      {shown && <Editor key={shown.src} editor={shown} brush={brush} setBrush={setBrush} />}
    </Modal>
  )
}

interface EditorProps {
  editor: PictureToEdit
  brush: number
  setBrush(size: number): void
}

/**
 * Kept under the picture's `src`, so each picture has its own prompt and marks.
 */
interface EditForm {
  prompt: string
  /** Once something was marked. */
  layer?: MarkLayer | undefined
}

function Editor({ editor, brush, setBrush }: EditorProps) {
  const picture = useDecodedPicture(editor.src, close)
  // Made once per decoded picture; a new layer on every render would lose the strokes.
  const unmarked = useMemo(() => picture && new MarkLayer(picture.width, picture.height), [picture])
  const { form, change: keep, drop } = useKeptForm<EditForm>(`marks ${editor.src}`, () => ({ prompt: '' }))
  // A kept layer wins over the empty one, since it holds the earlier marks. It can be there before
  // the picture is decoded, which is why both are checked below.
  const { prompt, layer = unmarked } = form
  const [tool, setTool] = useState<MarkTool>('brush')
  const { busy, run } = useAction(why => showFailure(why || translate('导出失败')))

  // While there is no layer yet nothing is done, and keeping `undefined` leaves the default above
  // in force.
  const change = (action: 'undo' | 'redo' | 'clear') => {
    layer?.[action]()
    keep({ layer })
  }
  const controls = { tool, setTool, brush, setBrush, change }
  useEditorKeys(controls)

  // Unlike `close`, this forgets prompt and marks. It serves cancelling and a finished hand-over.
  const leave = () => {
    drop()
    close()
  }
  const putIntoComposer = async (picture: ImageBitmap, layer: MarkLayer) => {
    const atts = await markedAttachments(editor.src, picture, layer)
    // Compared by identity, so another picture opened during the export counts too. The late
    // result is then discarded, and the form stays as it was.
    if (getStoreState().editor !== editor) return // closed meanwhile
    const text = prompt.trim()
    // A prompt of blanks only is left out instead of being sent as an empty text.
    composerAttachBus.emit({ atts, ...(text && { text }), replace: editor.replaceId })
    leave()
    showToast(translate(atts.length > 1 ? '已放入输入框：原图 + 标记图' : '已把图片放入输入框'), 'success')
  }
  // The shortcut in the text field gets here too, past the disabled button, so picture and layer
  // are checked here.
  const finish = () => picture && layer && run(() => putIntoComposer(picture, layer))
  return (
    <>
      <EditorHead {...controls} layer={layer} onClose={close} />
      {picture && layer ? (
        <MarkStage picture={picture} layer={layer} tool={tool} brush={brush} onChange={() => keep({ layer })} />
      ) : (
        <p className="mark-stage shimmer">{translate('正在载入图片…')}</p>
      )}
      <footer className="editor-foot">
        <textarea
          className="input"
          rows={2}
          value={prompt}
          placeholder={translate('描述要怎么改，例如：把标记处的外套换成白色衬衫，其余保持不变')}
          onChange={event => keep({ prompt: event.target.value })}
          onKeyDown={event => {
            // Enter alone still begins a new line.
            if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) void finish()
          }}
        />
        <p>{translate('涂抹或框选要修改的地方；不标记则整张图作为参考图')}</p>
        <Button variant="ghost" onClick={leave}>
          {translate('取消')}
        </Button>
        <Button variant="primary" disabled={!picture} loading={busy} onClick={finish}>
          {translate('放入输入框')}
        </Button>
      </footer>
    </>
  )
}
