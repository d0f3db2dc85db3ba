/*
 * Stands between the editor for skills and their files: it reads a skill with its uncut texts and
 * saves what was entered, as a new skill or over an old one. Saving checks the entries first and
 * writes only after that, so a refused entry leaves the disk as it was. The library is then asked
 * again, so that the caller gets the skill as the list now shows it.
 */
import { basename } from 'node:path'
import type { SkillSettings } from '../../../shared/settings/settings'
import type { Skill, SkillText } from '../../../shared/skills'
import { translate } from '../../../shared/texts/translate'
import { readSkillFile } from '../disk/skill-file'
import { findSkill, type SkillLibrary, type SkillOnDisk, skillForPage, skillLimits } from '../disk/skill-library'
import { draftSkill, writeSkillPart } from './skill-draft'

/** With its whole texts, which the list cuts. Null when they can't be read. */
export function readSkillForEditor(skill: SkillOnDisk | undefined): (Skill & SkillText) | null {
  const text = skill && readSkillFile(skill.file)
  if (!text) return null
  const { name, description, body } = text
  return { ...skillForPage(skill), name: name || skill.name, description, body: body.replace(/^\s*\n/, '') }
}

/** Writes what the user has entered. Throws with words for them. */
export function saveOwnSkill(
  library: SkillLibrary,
  { id, body, ...entered }: SkillText & { id?: string },
  settings: SkillSettings | undefined,
): Skill {
  const name = entered.name.trim()
  const description = entered.description.trim()
  if (!name) throw new Error(translate('技能需要一个名字'))
  if (!description) throw new Error(translate('写一句这个技能做什么、什么时候用（模型就是看这句来决定用不用它）'))
  const own = library.listSkills(settings).filter(({ source }) => source === 'tavrin')
  // Without an `id` nothing is found and a new skill is made. An `id` that isn't among the own
  // skills is refused below.
  const old = own.find(skill => skill.id === id)
  if (id && !old) throw new Error(translate('只能修改 Tavrin 自己的技能'))
  // The skill itself is no rival, or it couldn't be saved under its present name.
  const others = own.filter(skill => skill !== old)
  // Listed names are cut to 80 characters, so a longer one must be cut too before it can match.
  if (findSkill(others, name.slice(0, skillLimits.name)))
    throw new Error(translate('已经有一个叫「{0}」的技能了', name))

  const { dir, file, markdown } = draftSkill(library, { name, description, body }, old)
  writeSkillPart(file, markdown)
  // Looked up by folder, which `draftSkill` has settled: the name may just have changed.
  const saved = library.listSkills(settings).find(skill => skill.dir === dir)
  if (saved) return skillForPage(saved)
  // The list ends before it.
  return { id: `tavrin:${basename(dir)}`, name, description, dir, source: 'tavrin', enabled: true, files: 0 }
}
