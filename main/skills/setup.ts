/*
 * Connects the skills on disk with the pages of the app and with the turns of a chat. `setup`
 * makes one library, answers the pages' requests from it and hands the same one to `TurnSkills`,
 * so both see the same skills. Nothing is kept between requests here: each one lists anew, with
 * the settings as they are at that moment. Dialogs are asked from here, which leaves the import
 * itself free of windows.
 */
import { mkdir, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { sizeText } from '../../shared/basics/format'
import { skillRequests } from '../../shared/channels/skills'
import { translate } from '../../shared/texts/translate'
import type { Turn } from '../chat'
import { answerRequests, type Program } from '../shell'
import { SkillLibrary, skillForPage } from './disk/skill-library'
import { readSkillForEditor, saveOwnSkill } from './own/edit-skills'
import type { Company } from './own/import-skills'
import { TurnSkills } from './turn-skills'

/** `offersSlides`: whether a turn has the slide tools from its start. The skills that we ship are about those. */
export function setup(program: Program, offersSlides: (turn: Turn) => boolean): TurnSkills {
  const { platform, settings, dataDir, appDir } = program
  const library = new SkillLibrary({ own: join(dataDir, 'skills'), builtin: join(appDir, 'skills'), home: homedir() })
  // Reads `settings.current` at each call. A value taken once would miss later changes.
  const list = () => library.listSkills(settings.current.skills)
  const find = (id: string) => list().find(skill => skill.id === id)

  answerRequests(platform.channels, skillRequests, {
    skills: () => list().map(skillForPage),
    readSkill: (_, id) => readSkillForEditor(find(id)),
    saveSkill: (_, skill) => saveOwnSkill(library, skill, settings.current.skills),
    async deleteSkill(_, id) {
      const skill = find(id)
      // `find` also finds skills of projects, other applications and the program, and those
      // folders must not be deleted. An unknown id ends here too.
      if (skill?.source !== 'tavrin') throw new Error(translate('只能删除 Tavrin 自己的技能'))
      // Where the trash can't take the folder, it is deleted for good. `force` lets that succeed
      // when the folder is already gone.
      await platform.shell.trash(skill.dir).catch(() => rm(skill.dir, { recursive: true, force: true }))
      return true as const
    },
    async importSkills() {
      const paths = await pickSkillFiles(program)
      if (paths.length === 0) return null
      // Loaded at the first import, so that starting the program doesn't wait for it. Above, only
      // a type comes from there, which costs nothing at run time.
      const { importSkillFiles } = await import('./own/import-skills')
      return importSkillFiles(library, paths, company => askForCompany(program, company))
    },
    async revealSkill(_, id) {
      // Before the first skill is saved, the folder may not exist, and there would be nothing to
      // open. With an id nothing is created, and an unknown one gives false.
      if (!id) await mkdir(library.ownSkillsDir, { recursive: true, mode: 0o700 })
      const dir = id ? find(id)?.dir : library.ownSkillsDir
      return dir !== undefined && (await platform.shell.openPath(dir)) === ''
    },
  })
  return new TurnSkills(library, offersSlides)
}

async function askForCompany({ platform, mainWindow }: Program, { folder, files, size }: Company): Promise<boolean> {
  // The answer is the index of a button. Both `default` and `cancel` are 1, so pressing Enter or
  // closing the dialog brings in the SKILL.md alone.
  const choice = await platform.dialogs.ask(mainWindow(), {
    title: translate('导入技能'),
    message: translate('SKILL.md 旁边还有 {0} 个文件（{1}），也属于这个技能吗？', files, sizeText(size)),
    detail: translate('{0}\n一起导入的话，模型用这个技能时可以直接读它们，不再问你。', folder),
    buttons: [translate('一起导入'), translate('只导入 SKILL.md')],
    default: 1,
    cancel: 1,
  })
  return choice === 0
}

function pickSkillFiles({ platform, mainWindow }: Program): Promise<string[]> {
  return platform.dialogs.openFiles(mainWindow(), {
    title: translate('导入技能'),
    button: translate('导入'),
    several: true,
    filters: [{ name: translate('技能（.zip、.skill 或文件夹里的 SKILL.md）'), extensions: ['zip', 'skill', 'md'] }],
  })
}
