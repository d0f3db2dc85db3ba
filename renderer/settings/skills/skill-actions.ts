import type { SkillSettings } from '../../../shared/settings/settings'
import type { Skill, SkillImport, SkillText } from '../../../shared/skills'
import { translate } from '../../../shared/texts/translate'
import { askConfirm, ipcClient, showFailure, showToast, updateSettings } from '../../state'

export function patchSkillSettings(change: (now: SkillSettings) => SkillSettings): void {
  updateSettings(settings => ({ ...settings, skills: { ...settings.skills, ...change(settings.skills ?? {}) } }))
}

export function switchSkill(id: string, on: boolean): void {
  patchSkillSettings(({ off = [] }) => ({ off: [...off.filter(one => one !== id), ...(on ? [] : [id])] }))
}

// Each of these tells the user how it went, and answers whether the list of skills may have changed.

/** Saving a shipped skill makes an own copy of it. */
export function saveSkill({ name, description, body }: SkillText, skill: Skill | undefined): Promise<boolean> {
  return attempt(async () => {
    const id = skill?.source === 'tavrin' ? skill.id : undefined
    const saved = await ipcClient.saveSkill({ id, name: name.trim(), description: description.trim(), body })
    const news = !skill ? '已新建技能「{0}」' : id ? '技能已保存' : '已复制到「我的技能」，以后用的是你的这份'
    showToast(translate(news, saved.name), 'success')
    return true
  })
}

export function deleteSkill({ id, name }: Skill): Promise<boolean> {
  const question = {
    title: translate('删除技能「{0}」？', name),
    message: translate('它的文件夹会移到回收站。'),
    okText: translate('删除'),
    danger: true,
  }
  return attempt(async () => {
    if (!(await askConfirm(question))) return false
    await ipcClient.deleteSkill(id)
    switchSkill(id, true) // a later skill in a folder of this name is another one
    return true
  })
}

export function importSkills(): Promise<boolean> {
  return attempt(async () => {
    const result = await ipcClient.importSkills()
    for (const { id } of result?.added ?? []) switchSkill(id, true) // an earlier skill in a folder of this name was another one
    if (result?.added.length) showToast(importedText(result), 'success')
    if (result?.errors.length) showToast(result.errors.join('\n'), 'error')
    return result !== null
  })
}

function importedText({ added, taken }: SkillImport): string {
  const comma = translate('、')
  const names = added.map(({ name }) => name).join(comma)
  return taken.length > 0
    ? translate('已导入：{0}。「{1}」仍以原来的那份为准，直到它改名或删除', names, taken.join(comma))
    : translate('已导入：{0}', names)
}

export function revealSkill(id?: string): Promise<boolean> {
  return attempt(async () => {
    if (!(await ipcClient.revealSkill(id))) showToast(translate('打不开这个文件夹'), 'error')
    return false
  })
}

function attempt(action: () => Promise<boolean>): Promise<boolean> {
  return action().catch(error => {
    showFailure(error)
    return false
  })
}
