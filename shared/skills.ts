/** Where a skill was found: the user's own, another application's, an open folder's, or one that the program ships. */
export type SkillSource = 'tavrin' | 'claude-code' | 'codex' | 'project' | 'builtin'

/** A folder with a SKILL.md, which teaches the model a kind of task. */
export interface Skill {
  /** Made of its source and folder names, so it stays when the skill is renamed. */
  id: string
  name: string
  /** All that the model knows of it until it loads it. May be empty. */
  description: string
  dir: string
  source: SkillSource
  enabled: boolean
  /** How many other files its folder holds. */
  files: number
  /** Why the model doesn't get it, in the user's language. */
  problem?: string
}

/** What the user writes of a skill. */
export interface SkillText {
  name: string
  description: string
  /** The instructions, in Markdown. */
  body: string
}

export interface SkillImport {
  added: Pick<Skill, 'id' | 'name'>[]
  /** Names of these that an older skill has, too. The older one is used until it is renamed or deleted. */
  taken: string[]
  /** A line for each file that failed. */
  errors: string[]
}
