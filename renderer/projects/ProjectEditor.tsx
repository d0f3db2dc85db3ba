/*
 * Shows a modal form that creates a project or changes an existing one, depending on whether the
 * store's editor entry carries an id. The fields live in a kept form, which starts from the stored
 * project or from defaults and outlives closing the modal. Saving stores the project first and
 * only then drops the kept form and closes; a new project also gets a toast and a fresh chat. The
 * folder part of the form looks for instruction files in the picked folders and can suggest a
 * name.
 */
import { useEffect, useRef, useState } from 'react'
import { formatInteger } from '../../shared/basics/format'
import { randomId } from '../../shared/basics/random-id'
import { type Project, projectColors } from '../../shared/project'
import { translate } from '../../shared/texts/translate'
import { ModelSelect } from '../content/ModelSelect'
import { baseName } from '../content/steps/paths'
import { useAction } from '../content/use-action'
import { Button } from '../kit/Button'
import { classNames } from '../kit/class-names'
import { Field } from '../kit/forms/Field'
import { FormButtons } from '../kit/forms/FormButtons'
import { TextArea } from '../kit/forms/TextArea'
import { TextInput } from '../kit/forms/TextInput'
import { useKeptForm } from '../kit/forms/use-kept-form'
import { AddIcon, FolderIcon } from '../kit/icons'
import { Modal } from '../kit/layers/Modal'
import { ModalHead } from '../kit/layers/ModalHead'
import { useLingerValue } from '../kit/motion/use-linger'
import {
  closeProjectEditor,
  deleteProject,
  getStoreState,
  pickFolders,
  saveProject,
  showFailure,
  showToast,
  startChat,
  useStore,
} from '../state'
import { useInstructionFiles } from './instruction-files'
import { ProjectIcon } from './ProjectIcon'
import './ProjectEditor.css'

/** Where a project is made and changed. */
export function ProjectEditorModal() {
  const editor = useStore(state => state.projectEditor)
  // Holds the last editor entry for 220 ms after the store clears it, so the modal still has
  // content while it closes. The key gives another project its own component state.
  const shown = useLingerValue(editor, 220)
  return (
    <Modal className="project-editor" open={editor !== null} onClose={closeProjectEditor}>
      {shown && <ProjectEditor key={shown.id} id={shown.id ?? undefined} />}
    </Modal>
  )
}

/**
 * The id and the creation time are left out because the form doesn't edit them; save adds the id.
 */
type Draft = Omit<Project, 'id' | 'createdAt'>

function ProjectEditor({ id }: { id?: string }) {
  // The key keeps one unfinished form per project, and a single one for a project that doesn't
  // exist yet.
  const { form: draft, change, drop } = useKeptForm(`project ${id ?? 'new'}`, () => draftOf(id))
  const [newId] = useState(() => randomId(10)) // kept, or a save that is tried again would make another project
  const saving = useAction(showFailure)
  const nameField = useRef<HTMLInputElement>(null)
  const { name, color, instructions, modelRef } = draft
  // Cancelling forgets what was typed. Escape and the head's close button call closeProjectEditor
  // alone, so the typed values are there again at the next opening.
  const cancel = () => {
    drop()
    closeProjectEditor()
  }

  useEffect(() => nameField.current?.focus(), [])

  const save = () => {
    const trimmed = name.trim()
    // Enter in the name field gets here even while the save button is disabled, so a blank name
    // has to be caught again. The focus then shows what is wanted.
    if (!trimmed) return nameField.current?.focus()
    void saving.run(async () => {
      // Must succeed before anything is dropped. If it throws, the lines below don't run, the
      // action hands the error to showFailure, and the form stays open with its values for another
      // try.
      await saveProject({ ...draft, id: id ?? newId, name: trimmed })
      drop()
      closeProjectEditor()
      // An edit ends here. The toast and the new chat are for a project that has just been made.
      if (id) return
      showToast(translate('已创建项目「{0}」', trimmed), 'success')
      startChat(newId)
    })
  }
  return (
    <>
      <ModalHead
        icon={<ProjectIcon color={color} open size={20} />}
        title={translate(id ? '项目设置' : '新建项目')}
        closeTip={translate('关闭  Esc')}
        onClose={closeProjectEditor}
      />
      <div className="modal-body">
        <p>
          {translate(
            '项目把相关的对话放在一起。绑定文件夹后，项目里的对话都能读写这个文件夹，文件夹里的 AGENTS.md 会被自动读取；项目说明会带进每一次对话。',
          )}
        </p>
        <Field label={translate('名称')}>
          <div className="project-name">
            <TextInput
              ref={nameField}
              value={name}
              maxLength={80}
              placeholder={translate('例如：毕业论文、实验代码')}
              onChange={text => change({ name: text })}
              onEnter={save}
            />
            {projectColors.map(choice => (
              <button
                key={choice}
                type="button"
                className={classNames('swatch', choice === color && 'on')}
                style={{ '--c': choice }}
                aria-label={choice}
                aria-pressed={choice === color}
                onClick={() => change({ color: choice })}
              />
            ))}
          </div>
        </Field>
        <Field label={translate('文件夹')}>
          <Folders draft={draft} onChange={change} />
        </Field>
        <Field label={translate('项目说明')}>
          <TextArea
            rows={5}
            placeholder={translate(
              '写下这个项目的背景、要求和习惯。例如：这是我的硕士论文，用 LaTeX 写作，参考文献用 IEEE 格式，回答请用中文。',
            )}
            value={instructions}
            onChange={text => change({ instructions: text })}
          />
        </Field>
        <Field label={translate('默认模型')}>
          <ModelSelect
            value={modelRef}
            usual={translate('跟随全局默认模型')}
            onChange={chosen => change({ modelRef: chosen })}
          />
        </Field>
      </div>
      <footer className="modal-foot ruled">
        {id && (
          <Button variant="ghost" className="modal-delete" onClick={() => void deleteProject(id)}>
            {translate('删除项目')}
          </Button>
        )}
        <FormButtons
          saveText={translate(id ? '保存' : '创建项目')}
          valid={name.trim() !== ''}
          saving={saving.busy}
          onSave={save}
          onCancel={cancel}
        />
      </footer>
    </>
  )
}

/** What the project holds now; a new one takes the next colour. */
function draftOf(id: string | undefined): Draft {
  // Reads the store once instead of subscribing, as this only supplies starting values. Settings
  // that haven't loaded count as no projects, and an unknown id gets the defaults of a new
  // project.
  const projects = getStoreState().settings?.projects ?? []
  const project = projects.find(entry => entry.id === id)
  if (project) return project
  // Goes round the palette by the number of existing projects. With 8 colours, for example, the
  // project made after 9 others would get index 9 % 8 = 1. The fallback satisfies the type, since
  // the remainder stays inside a palette that isn't empty.
  const color = projectColors[projects.length % projectColors.length] ?? projectColors[0]
  return { name: '', color, folders: [], instructions: '', modelRef: null }
}

function Folders({ draft, onChange }: { draft: Draft; onChange(fields: Partial<Draft>): void }) {
  const { name, folders } = draft
  // Asked again when the list of folders changes, so the hints below follow folders that are added
  // or removed before anything is saved.
  const instructionFiles = useInstructionFiles(folders)
  const add = async () => {
    const picked = await pickFolders()
    const first = picked[0]
    // An empty pick leaves the draft as it was.
    if (!first) return
    // The set drops folders that are already listed and keeps the order of first appearance: [a,
    // b] plus [a, c] gives [a, b, c]. The name is filled from the first picked folder only while
    // it is blank, so a typed name isn't overwritten; spreading false adds nothing.
    onChange({ folders: [...new Set([...folders, ...picked])], ...(!name.trim() && { name: baseName(first) }) })
  }
  return (
    <div className="project-folders">
      {folders.map(folder => (
        <div key={folder} className="project-folder">
          <FolderIcon />
          <b className="ell">{baseName(folder)}</b>
          <small className="ell">{folder}</small>
          <Button
            variant="ghost"
            size="sm"
            aria-label={translate('{0}：{1}', translate('移除'), baseName(folder))}
            onClick={() => onChange({ folders: folders.filter(other => other !== folder) })}
          >
            {translate('移除')}
          </Button>
        </div>
      ))}
      <Button size="sm" onClick={() => void add()}>
        <AddIcon />
        {translate(folders.length > 0 ? '再添加一个文件夹' : '选择文件夹（可选）')}
      </Button>
      {instructionFiles.map(({ file, chars }) => (
        <p key={file} className="project-hint">
          {translate('找到 {0}（{1} 字），每次对话都会读取', baseName(file), formatInteger(chars))}
        </p>
      ))}
    </div>
  )
}
