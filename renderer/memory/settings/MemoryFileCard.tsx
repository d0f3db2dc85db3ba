/*
 * Shows one memory file as a card that opens to its facts or to an editor. Which of the two
 * appears depends on a draft alone: editing fills it from the file, and saving or cancelling
 * empties it. The draft is kept by path outside the component, so it outlives the card. It carries
 * the file as it was at the start, which the saving needs to merge the typed text with later
 * changes.
 */
import { useState } from 'react'
import { corePaths, type MemoryFile } from '../../../shared/memory'
import { translate } from '../../../shared/texts/translate'
import { relativeTime } from '../../content/texts/time-labels'
import { Button } from '../../kit/Button'
import { FormButtons } from '../../kit/forms/FormButtons'
import { ItemCard, ItemForm } from '../../kit/forms/ItemCard'
import { TextArea } from '../../kit/forms/TextArea'
import { TextInput } from '../../kit/forms/TextInput'
import { useKeptForm } from '../../kit/forms/use-kept-form'
import { IconButton } from '../../kit/IconButton'
import { CloseIcon, DeleteIcon, EditIcon } from '../../kit/icons'
import { askConfirm, ipcClient } from '../../state'
import { changeMemory, forgetLine, saveMemoryFile } from '../change-memory'
import { cleanMemoryLine, memoryFileIcon, memoryFileLabel } from '../labels'

/** What the user has typed, and the file as it was when they began. */
type Draft = Pick<MemoryFile, 'body' | 'description'> & { from: MemoryFile }

/** A file that somebody put into the folder can have any number of lines. */
const mostLines = 300

export function MemoryFileCard({ file }: { file: MemoryFile }) {
  const { path, body, description, lines, updatedAt } = file
  // Undefined until the user first opens or closes the card. Up to then the core files stand open
  // and the others closed, and `still` is set.
  const [toggled, setToggled] = useState<boolean>()
  const open = toggled ?? corePaths.includes(path)
  const { form, change, fill, drop } = useKeptForm<{ draft: Draft | null }>(`memory ${path}`, () => ({ draft: null }))
  const { draft } = form
  // The way out for both saving and cancelling. The kept form has to go as well as the one on
  // screen, or the old draft would return with the next mount.
  const end = () => {
    drop()
    fill({ draft: null })
  }
  const FileIcon = memoryFileIcon(path)
  return (
    <ItemCard
      className="memory-file"
      icon={<FileIcon />}
      name={memoryFileLabel(path)}
      marks={<small>{`${translate('{0} 条@@lines', lines)} · ${relativeTime(updatedAt)}`}</small>}
      description={description}
      open={open}
      still={toggled === undefined}
      onToggle={() => setToggled(!open)}
    >
      {draft ? (
        <Editor draft={draft} onChange={fields => change({ draft: { ...draft, ...fields } })} onEnd={end} />
      ) : (
        <Facts file={file} onEdit={() => fill({ draft: { body, description, from: file } })} />
      )}
    </ItemCard>
  )
}

function Facts({ file, onEdit }: { file: MemoryFile; onEdit(): void }) {
  const lines = file.body.split('\n').filter(line => line.trim() !== '')
  // The first of equal lines gets no number and later ones get their index: '- a', '- b', '- a'
  // yield '- a ', '- b ' and '- a 2'. The search stops at `at` or earlier, so it stays short even
  // in a vast file, as only the first lines are drawn.
  const keyOf = (line: string, at: number) => `${line} ${lines.indexOf(line) === at ? '' : at}`
  return (
    <>
      <ul className="memory-facts">
        {lines.slice(0, mostLines).map((line, at) => {
          // A heading such as '## Work' shows as 'Work'. Only the display is cleaned: `forgetLine`
          // gets the raw line, because it looks for exactly that text in the file.
          const isHeading = line.trim().startsWith('#')
          return (
            // By their words: what is forgotten goes, and no other fact moves into its place.
            <li key={keyOf(line, at)} className={isHeading ? 'heading' : undefined}>
              <span>{isHeading ? line.replace(/^\s*#+\s*/, '') : cleanMemoryLine(line)}</span>
              <IconButton
                size="sm"
                tip={translate('忘掉这一条')}
                of={cleanMemoryLine(line)}
                onClick={() => void forgetLine(file.path, line)}
              >
                <CloseIcon />
              </IconButton>
            </li>
          )
        })}
        {lines.length > mostLines && <li>{translate('…还有 {0} 行', lines.length - mostLines)}</li>}
      </ul>
      <div className="memory-file-acts">
        <Button size="sm" variant="ghost" onClick={onEdit}>
          <EditIcon />
          {translate('编辑')}
        </Button>
        <Button size="sm" variant="ghost" onClick={() => void deleteFile(file)}>
          <DeleteIcon />
          {translate('删除')}
        </Button>
      </div>
    </>
  )
}

async function deleteFile({ path, lines }: MemoryFile): Promise<void> {
  const yes = await askConfirm({
    title: translate('删除「{0}」？', memoryFileLabel(path)),
    message: translate('这个文件里记住的 {0} 条内容都会被忘掉。', lines),
    okText: translate('删除'),
    danger: true,
  })
  // Through `changeMemory`, so that a failure is told and the card goes once the files are read
  // again.
  if (yes) await changeMemory(() => ipcClient.memoryDelete(path))
}

interface EditorProps {
  draft: Draft
  /**
   * Takes only the fields that changed. The card lays them over the draft, so `from` stays what it
   * was.
   */
  onChange(fields: Partial<Draft>): void
  onEnd(): void
}

function Editor({ draft: { from, body, description }, onChange, onEnd }: EditorProps) {
  const about = translate('这个文件记的是什么（一句话）')
  const save = async () => {
    // A failed save leaves the editor open with everything typed still in it.
    if (await saveMemoryFile(from, body, description)) onEnd()
  }
  // Core files get no description field. Their description thus equals the one in `from`, and
  // `saveMemoryFile` then keeps whatever the file has by now. The text area has one row more than
  // the body, within 4 and 14: one line gives 4 rows, 7 lines give 8, 20 lines give 14.
  return (
    <ItemForm
      aside={<p className="memory-hint">{translate('每行一条，以「- 」开头')}</p>}
      actions={<FormButtons size="sm" onSave={save} onCancel={onEnd} />}
    >
      {!corePaths.includes(from.path) && (
        <TextInput
          value={description}
          placeholder={about}
          aria-label={about}
          onChange={text => onChange({ description: text })}
        />
      )}
      <TextArea
        autoFocus
        value={body}
        rows={Math.min(14, Math.max(4, body.split('\n').length + 1))}
        aria-label={memoryFileLabel(from.path)}
        onChange={text => onChange({ body: text })}
      />
    </ItemForm>
  )
}
