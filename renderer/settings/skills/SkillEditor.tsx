/*
 * Shows one skill in a card, to read, edit, copy or delete, and also serves as the form for a new
 * one. useSkillText supplies the text, the three fields write into it through change(), and the
 * buttons hand it to saveSkill or deleteSkill. An action that succeeds ends in leave(), which
 * drops the kept form and tells the page whether to load its list again. After a failure the form
 * stays as it was.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { Skill, SkillText } from '../../../shared/skills'
import { translate } from '../../../shared/texts/translate'
import { useAction } from '../../content/use-action'
import { Button } from '../../kit/Button'
import { Field } from '../../kit/forms/Field'
import { FormButtons } from '../../kit/forms/FormButtons'
import { ItemDeleteButton, ItemForm, ItemNote } from '../../kit/forms/ItemCard'
import { TextArea } from '../../kit/forms/TextArea'
import { TextInput } from '../../kit/forms/TextInput'
import { useKeptForm } from '../../kit/forms/use-kept-form'
import { CopyIcon, FolderIcon } from '../../kit/icons'
import { ipcClient } from '../../state'
import { deleteSkill, revealSkill, saveSkill } from './skill-actions'

interface SkillEditorProps {
  /** Absent: a new one. */
  skill?: Skill
  onDone(changed: boolean): void
}

/**
 * Only a placeholder for the body: it is never saved unless the user types it.
 */
const skillTemplate =
  '# 写周报\n\n1. 先问清楚这周做了什么、下周打算做什么\n2. 按「本周完成 / 遇到的问题 / 下周计划」三段来写\n3. 每条一句话，能写数字的写数字'

/** Only own skills can be changed; the others are there to be read. */
export function SkillEditor({ skill, onDone }: SkillEditorProps) {
  const { form: text, change, drop } = useSkillText(skill)
  const { busy: saving, run } = useAction()
  // An existing skill has no text before its first read, so a shortened description cannot be
  // edited by mistake in the meantime.
  if (!text) return <ItemNote />

  const readOnly = skill !== undefined && skill.source !== 'tavrin'
  // The props that tie an input to one key of the text. A change passes that key alone, such as {
  // name: 'weekly' }.
  const control = (key: keyof SkillText) => ({
    value: text[key],
    readOnly,
    onChange: (value: string) => change({ [key]: value }),
  })
  // Closing the card by its header does not come through here, so that way drop() is not called.
  const leave = (changed: boolean) => {
    drop()
    onDone(changed)
  }
  // Serves both the save and the copy button: saveSkill sends an id only for an own skill, so a
  // shipped one is stored as a new skill.
  const save = () => run(async () => (await saveSkill(text, skill)) && leave(true))
  const aside = skill && (
    <>
      {skill.source === 'builtin' ? (
        <Button size="sm" loading={saving} data-tip={translate('同名的技能以你的为准')} onClick={save}>
          {!saving && <CopyIcon />}
          {translate('复制到我的技能里修改')}
        </Button>
      ) : (
        <Button size="sm" variant="ghost" onClick={() => revealSkill(skill.id)}>
          <FolderIcon />
          {translate('打开文件夹')}
        </Button>
      )}
      {!readOnly && <ItemDeleteButton onClick={async () => (await deleteSkill(skill)) && leave(true)} />}
    </>
  )
  // The check trims just as saveSkill does, so a name of mere spaces cannot be sent. An empty body
  // is allowed.
  const actions = (
    <FormButtons
      size="sm"
      saveText={translate(skill ? '保存' : '新建@@wanted')}
      valid={text.name.trim() !== '' && text.description.trim() !== ''}
      saving={saving}
      onSave={readOnly ? undefined : save}
      onCancel={() => leave(false)}
    />
  )
  return (
    <ItemForm aside={aside} actions={actions}>
      <Field label={translate('名称')}>
        <TextInput
          {...control('name')}
          autoFocus={!skill}
          maxLength={80}
          placeholder={translate('比如 weekly-report 或 周报')}
        />
      </Field>
      <Field label={translate('什么时候用')} aside={<small>{translate('模型只看这一句来决定用不用它')}</small>}>
        <TextArea {...control('description')} placeholder={translate('写周报。用户说「写周报」「这周总结」时用')} />
      </Field>
      <Field label={translate('怎么做')} aside={<small>{translate('SKILL.md 的正文，用 Markdown 写')}</small>}>
        <TextArea {...control('body')} mono rows={7} placeholder={translate(skillTemplate)} />
      </Field>
    </ItemForm>
  )
}

/** A skill in full, null until it has been read. The list has only the beginning of a long description, and no body. */
function useSkillText(skill: Skill | undefined) {
  const [listed] = useState({ name: skill?.name ?? '', description: skill?.description ?? '', body: '' })
  const kept = useKeptForm<SkillText | null>(`skill ${skill?.id ?? 'new'}`, () => (skill ? null : listed))
  // An effect event sees the form as it is when the read ends, not as it was when the read began.
  // A read that gives null leaves the current form standing.
  const fill = useEffectEvent((read: SkillText | null) => kept.fill(read ?? kept.form ?? listed))
  // Again with each new list: its file may have been changed, and saving must not take that back.
  useEffect(() => {
    if (!skill) return
    ipcClient.readSkill(skill.id).then(
      read => fill(read),
      () => fill(null),
    )
  }, [skill])
  return kept
}
