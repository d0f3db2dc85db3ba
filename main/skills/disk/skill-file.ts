import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import {
  frontMatterLine,
  frontMatterList,
  parseFrontMatter,
  writeFrontMatter,
} from '../../../shared/formats/front-matter'
import type { SkillText } from '../../../shared/skills'
import { isFile } from '../../shell'
import { decodeTextBytes } from '../../shell/disk/text-encoding'

/** What a SKILL.md says. Name and description are empty when it doesn't. */
export interface SkillFile extends SkillText {
  /** The families of tools that it needs, such as "slides". */
  tools: string[]
  /** All keys of its front matter but name and description, as they are written. Other applications read them. */
  otherKeys: string[]
}

const skillFileNames = ['SKILL.md', 'skill.md', 'Skill.md']

export function isSkillFileName(name: string): boolean {
  return name.toLowerCase() === 'skill.md'
}

export function findSkillFile(dir: string): string | null {
  return skillFileNames.map(name => join(dir, name)).find(isFile) ?? null
}

/** Null when it can't be read. */
export function readSkillFile(path: string): SkillFile | null {
  try {
    return parseSkillFile(decodeTextBytes(readFileSync(path)))
  } catch {
    return null
  }
}

export function parseSkillFile(text: string): SkillFile {
  const { fields: written, body } = parseFrontMatter(text)
  const fields = new Map([...written].map(([key, field]) => [key.toLowerCase(), field]))
  const tools = frontMatterList(fields.get('tavrin-tools')).join(' ').toLowerCase()
  return {
    name: fields.get('name')?.text.trim() ?? '',
    description: fields.get('description')?.text.trim() ?? '',
    body,
    tools: tools.match(/[^\s,，]+/g) ?? [],
    otherKeys: [...fields].flatMap(([key, { source }]) => (key === 'name' || key === 'description' ? [] : [source])),
  }
}

export function writeSkillMarkdown({ name, description, body }: SkillText, otherKeys: readonly string[] = []): string {
  const keys = [frontMatterLine('name', name), frontMatterLine('description', description), ...otherKeys]
  return writeFrontMatter(keys, body)
}
