import { textBlock } from '../../shared/model-texts/text-block'
import type { Turn } from '../chat'
import { readSkillFile } from './disk/skill-file'
import { findSkill, type SkillLibrary, type SkillOnDisk } from './disk/skill-library'

const longestPreloaded = 20_000

/** The skills that a turn may use, for every area that has to know. They are listed once, when the first one asks. */
export class TurnSkills {
  private readonly lists = new WeakMap<Turn, SkillOnDisk[]>()

  constructor(
    readonly library: SkillLibrary,
    private readonly offersSlides: (turn: Turn) => boolean,
  ) {}

  ofTurn(turn: Turn): SkillOnDisk[] {
    const skills = this.lists.get(turn) ?? this.usableSkills(turn)
    this.lists.set(turn, skills)
    return skills
  }

  /** The name of the skill that tells how to copy the look of a reference. */
  lookSkill(turn: Turn): string | undefined {
    const skills = this.ofTurn(turn)
    return (findSkill(skills, '照参考复刻') ?? skills.find(({ id }) => id === 'builtin:reference-style'))?.name
  }

  /** The instructions of these skills, for the first message of a sub-agent. Empty when the turn has none of them. */
  preloaded(turn: Turn, names: readonly string[]): string {
    const blocks = [...new Set(names.map(name => findSkill(this.ofTurn(turn), name)))].flatMap(skill => {
      const body = skill && readSkillFile(skill.file)?.body.trim()
      if (!body) return []
      const left =
        body.length > longestPreloaded
          ? '\n…(the rest was left out; use_skill, where you have it, gives all of it)'
          : ''
      return textBlock('skill', body.slice(0, longestPreloaded) + left, { name: skill.name })
    })
    return blocks.length > 0 ? textBlock('skills_loaded', blocks.join('\n')) : ''
  }

  private usableSkills(turn: Turn): SkillOnDisk[] {
    if (!turn.request.skills) return []
    const withBuiltin = this.offersSlides(turn)
    return this.library
      .listSkills(turn.settings.skills, turn.roots)
      .filter(({ enabled, problem, source }) => enabled && !problem && (withBuiltin || source !== 'builtin'))
  }
}
