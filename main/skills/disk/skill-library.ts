import { existsSync } from 'node:fs'
import { basename, join, relative, sep } from 'node:path'
import { firstFree } from '../../../shared/basics/first-free'
import type { SkillSettings } from '../../../shared/settings/settings'
import type { Skill, SkillSource } from '../../../shared/skills'
import { translate } from '../../../shared/texts/translate'
import { isInsideFolders, ParsedFiles, statsOf } from '../../shell'
import { findSkillFile, parseSkillFile } from './skill-file'
import { entriesOf, listSkillFiles, mostFolders } from './skill-folder'

export interface SkillOnDisk extends Skill {
  /** The skill's SKILL.md. */
  file: string
}

export interface SkillPlaces {
  /** Of the user's own skills. */
  own: string
  /** Of those that the program ships. */
  builtin: string
  /** The user's home, where other applications keep theirs. */
  home: string
}

export const skillLimits = { skills: 200, name: 80, description: 1024 }

/** Of a SKILL.md, in bytes. The model gets far less, and before every message all are looked at. */
const largestSkillFile = 1_048_576

/** A folder of skills. Their ids begin with `prefix`. */
interface SkillRoot {
  dir: string
  source: SkillSource
  prefix: string
}

/** All skills on this computer. What somebody changes on disk counts from the next look on. */
export class SkillLibrary {
  constructor(private readonly places: SkillPlaces) {}

  get ownSkillsDir(): string {
    return this.places.own
  }

  /** With those that can't be used, so that the user can be told why. Never fails. */
  listSkills(settings: SkillSettings = {}, projects: readonly string[] = []): SkillOnDisk[] {
    const off = new Set(settings.off)
    const skills: SkillOnDisk[] = []
    const owners = new Map<string, SkillOnDisk>()
    for (const { dir, source, prefix } of this.skillRoots(settings, projects)) {
      const room = { folders: mostFolders }
      for (const { name, path } of foldersIn(dir)) {
        if (skills.length >= skillLimits.skills) return skills
        for (const skill of skillsIn(path, source, prefix + name, off, room)) {
          const owner = owners.get(skill.name.toLowerCase())
          if (owner && source === 'builtin') continue // the user's copy has taken its place
          if (owner) skill.problem ??= translate('和另一个技能同名（{0}），这个不会用到', owner.dir)
          else owners.set(skill.name.toLowerCase(), skill)
          skills.push(skill)
        }
      }
    }
    return skills
  }

  /** The shipped skill of this name, also when an own one hides it. */
  builtinSkill(name: string): SkillOnDisk | undefined {
    const skills = foldersIn(this.places.builtin).flatMap(({ path }) => skillsIn(path, 'builtin', '', new Set()))
    return findSkill(skills, name)
  }

  /** A folder for a new own skill of this name. It doesn't exist yet. An older skill of that name stays before it. */
  uniqueSkillDir(name: string): string {
    const { own } = this.places
    const older = findSkill(this.listSkills(), name.slice(0, skillLimits.name))
    const [folder] = older?.source === 'tavrin' ? relative(own, older.dir).split(sep) : []
    const first = join(own, folder ?? skillSlug(name))
    return firstFree(ending => first + ending, existsSync)
  }

  /** Of two skills with the same name, the earlier one is used. */
  private skillRoots({ others }: SkillSettings, projects: readonly string[]): SkillRoot[] {
    const { own, builtin, home } = this.places
    const root = (source: SkillSource, dir: string, within = '') => ({ source, dir, prefix: `${source}:${within}` })
    return [
      root('tavrin', own),
      ...(others
        ? [root('claude-code', join(home, '.claude/skills')), root('codex', join(home, '.codex/skills'))]
        : []),
      ...projects.map(folder => root('project', join(folder, '.claude/skills'), `${basename(folder)}/`)),
      root('builtin', builtin),
    ]
  }
}

/** Letter case doesn't count. */
export function findSkill(skills: readonly SkillOnDisk[], name: string): SkillOnDisk | undefined {
  const wanted = name.trim().toLowerCase()
  return skills.find(skill => skill.name.toLowerCase() === wanted)
}

export function skillForPage({ file: _, ...skill }: SkillOnDisk): Skill {
  return skill
}

/** A name as a folder's: accents fall away, Chinese characters stay. */
export function skillSlug(name: string): string {
  const words = name
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[^\p{L}\p{N}\s_-]/gu, '')
    .match(/[^\s_-]+/g)
  return words ? [...words.join('-')].slice(0, 60).join('') : `skill-${Date.now().toString(36)}`
}

function foldersIn(dir: string) {
  return entriesOf(dir).filter(({ kind }) => kind === 'folder')
}

/** A folder is a skill, or else a collection of them. */
function skillsIn(
  dir: string,
  source: SkillSource,
  id: string,
  off: ReadonlySet<string>,
  room = { folders: mostFolders },
): SkillOnDisk[] {
  if (room.folders-- <= 0) return []
  const skill = readSkillFolder(dir, source, id, off)
  if (skill) return [skill]
  return foldersIn(dir)
    .sort((a, b) => (a.name < b.name ? -1 : 1))
    .flatMap(({ name, path }) =>
      room.folders-- > 0 ? (readSkillFolder(path, source, `${id}/${name}`, off) ?? []) : [],
    )
}

/** What the list needs of each SKILL.md. */
const skillHeads = new ParsedFiles(largestSkillFile, text => {
  const { name, description } = parseSkillFile(text)
  return { name: name.slice(0, skillLimits.name), description: description.slice(0, skillLimits.description) }
})

function readSkillFolder(dir: string, source: SkillSource, id: string, off: ReadonlySet<string>): SkillOnDisk | null {
  const file = findSkillFile(dir)
  if (!file || (source === 'project' && !isInsideFolders(file, [dir]))) return null
  const isTooLarge = (statsOf(file)?.size ?? 0) > largestSkillFile
  const text = isTooLarge ? { name: '', description: '' } : skillHeads.read(file)
  if (!text) return null
  const { description } = text
  const problem = isTooLarge
    ? translate('SKILL.md 超过 1 MB，这个不会用到')
    : !description && translate('SKILL.md 开头没有写 description（这个技能做什么、什么时候用）')
  return {
    id,
    name: text.name || basename(dir).trim().slice(0, skillLimits.name),
    description,
    dir,
    file,
    source,
    enabled: !off.has(id),
    files: listSkillFiles(dir).length,
    ...(problem && { problem }),
  }
}
