import type { Skill, SkillImport, SkillText } from '../skills'
import { ask } from './row'

export const skillRequests = {
  /** All but those of open folders. */
  skills: ask<[], Skill[]>('skills:list'),
  readSkill: ask<[id: string], (Skill & SkillText) | null>('skills:read'),
  /** Without an id, a new one. */
  saveSkill: ask<[skill: SkillText & { id?: string }], Skill>('skills:save'),
  deleteSkill: ask<[id: string], true>('skills:delete'),
  /** Null when the user chose no file. */
  importSkills: ask<[], SkillImport | null>('skills:import'),
  /** Without an id, the folder of all own skills. */
  revealSkill: ask<[id?: string], boolean>('skills:reveal'),
}
