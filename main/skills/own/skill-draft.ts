import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { frontMatterLine } from '../../../shared/formats/front-matter'
import type { SkillText } from '../../../shared/skills'
import { realPathOf, writeFileAtomic } from '../../shell'
import { readSkillFile, writeSkillMarkdown } from '../disk/skill-file'
import type { SkillLibrary, SkillOnDisk } from '../disk/skill-library'

/** A SKILL.md before it is written. */
export interface SkillDraft {
  dir: string
  file: string
  markdown: string
}

/** A changed skill stays in its folder and keeps what else its front matter says. */
export function draftSkill(library: SkillLibrary, text: SkillText, old: SkillOnDisk | undefined): SkillDraft {
  const dir = old?.dir ?? library.uniqueSkillDir(text.name)
  const otherKeys = old ? readSkillFile(old.file)?.otherKeys : inheritedKeys(library, text.name)
  return { dir, file: old?.file ?? join(dir, 'SKILL.md'), markdown: writeSkillMarkdown(text, otherKeys) }
}

/** Whoever takes the place of a shipped skill needs its tools too. */
function inheritedKeys(library: SkillLibrary, name: string): string[] {
  const shipped = library.builtinSkill(name)
  const tools = (shipped && readSkillFile(shipped.file)?.tools) ?? []
  return tools.length > 0 ? [frontMatterLine('tavrin-tools', tools.join(' '))] : []
}

/** A file that is a link stays one. */
export function writeSkillPart(path: string, content: string): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileAtomic(realPathOf(path), content)
}
