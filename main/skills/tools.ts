/*
 * Offers a turn the skill tools, with a system text that lists its skills, and passes each call on
 * to the function that runs it. The list is fetched once per offer and shared by the text and by
 * the calls that load or read, so the model can load just what it was shown. Saving goes to the
 * library instead, as it must find the user's own skills, even those switched off.
 */
import { oneLine } from '../../shared/basics/values'
import { textBlock } from '../../shared/model-texts/text-block'
import { modeOf } from '../../shared/tools/leave'
import type { ToolFamily } from '../chat'
import type { Program } from '../shell'
import { approverOf, backupsIn } from '../workspace'
import type { SkillOnDisk } from './disk/skill-library'
import { readSkillFileToolDef, runReadSkillFile, runUseSkill, useSkillToolDef } from './tools/read-skill'
import { runSaveSkill, saveSkillToolDef } from './tools/save-skill'
import type { TurnSkills } from './turn-skills'

const toolDefs = [useSkillToolDef, readSkillFileToolDef, saveSkillToolDef]

/** The tools with which the model loads skills and writes new ones. */
export function skillTools({ dataDir }: Pick<Program, 'dataDir'>, turnSkills: TurnSkills): ToolFamily {
  return {
    // Asks about all three tools, also when the turn was offered save_skill alone.
    owns: name => toolDefs.some(tool => tool.function.name === name),
    offer(turn) {
      const skills = turnSkills.ofTurn(turn)
      // With no skill to use, the question has to mention skills: "Add this to my Skills" gets
      // save_skill, "Hello" gets nothing.
      const mayWantOne = turn.request.skills && /技能|skill/i.test(turn.question)
      if (skills.length === 0 && !mayWantOne) return null
      return {
        tools: skills.length > 0 ? toolDefs : [saveSkillToolDef],
        guidance: { skills: skillsSystemText(skills) },
        run(call) {
          const args = call.args
          if (call.name === 'save_skill') {
            const writer = { ...approverOf(turn, call), backupDir: backupsIn(dataDir) }
            return runSaveSkill(args, turnSkills.library, writer, turn.settings.skills)
          }
          if (call.name === 'read_skill_file') return runReadSkillFile(args, skills, modeOf(turn))
          // Commands need both an open folder and the setting; one alone leaves them off.
          return runUseSkill(args, skills, turn.roots.length > 0 && turn.settings.workspace.commands)
        },
      }
    },
  }
}

function skillsSystemText(skills: readonly SkillOnDisk[]): string {
  const lines = [
    "Skills are folders of instructions (sometimes with scripts, templates or references) for particular kinds of tasks, set up by the user. When a request matches a skill's description, call use_skill with its name before you start, then follow the instructions it returns. Don't load a skill that doesn't fit the task. Available skills:",
    ...skills.map(({ name, description }) => `- ${oneLine(name)}: ${oneLine(description)}`),
    'When the user asks you to make a skill (or change one of theirs), write it with save_skill.',
  ]
  return textBlock('skills', lines.join('\n'))
}
