/*
 * Writes a skill that the model composed, as a new folder or over one of the user's own. The call
 * is checked and drafted into a map from path to content, which then serves the comparison the
 * user sees, the copies and the writing. Nothing is written until all paths have passed and the
 * user, where the mode asks for it, has agreed. The result tells the model when the skill can be
 * used and which files were left out.
 */
import { readFile, stat } from 'node:fs/promises'
import { relative } from 'node:path'
import { sizeText } from '../../../shared/basics/format'
import { asText, isRecord, listOf, messageOf, oneLine } from '../../../shared/basics/values'
import { looksBinary } from '../../../shared/formats/older-encoding'
import type { SkillSettings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult, WriteApproval } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import type { DiffRow } from '../../../shared/workspace'
import { realPathOf } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { type Approver, approveAction, backupFile, lineDiff } from '../../workspace'
import { isSkillFileName } from '../disk/skill-file'
import { safeSkillPath } from '../disk/skill-folder'
import { findSkill, type SkillLibrary, type SkillOnDisk, skillLimits } from '../disk/skill-library'
import { draftSkill, writeSkillPart } from '../own/skill-draft'
import { skillResults } from './skill-result'

export const saveSkillToolDef = functionTool(
  'save_skill',
  "Saves a skill for the user (a reusable set of instructions for a kind of task) in Tavrin's skills folder, or changes one of theirs. Use it only when the user asks for a skill to be made or changed. Write the instructions as clear steps that another model can follow without this conversation; the description must say what the skill does and when to use it, since it is all a model sees before loading the skill.",
  {
    name: toolArgument.text('A short name: lowercase words joined by hyphens, e.g. "weekly-report"'),
    description: toolArgument.text('What the skill does and when to use it, in one or two sentences'),
    instructions: toolArgument.text('The body of SKILL.md, in Markdown: steps, rules, examples'),
    files: {
      type: 'array',
      description: 'Other files for the skill folder, if it needs any: scripts, templates, references',
      items: {
        type: 'object',
        properties: {
          path: toolArgument.text('Relative path, e.g. scripts/report.py'),
          content: toolArgument.text(),
        },
        required: ['path', 'content'],
      },
    },
  },
  ['name', 'description', 'instructions'],
)

interface ExtraFile {
  path: string
  content: string
}

/**
 * Besides SKILL.md, which is not counted.
 */
const mostFiles = 20

/** Only own skills are ever changed: any other name makes a new one. What the call replaces is copied first. */
export async function runSaveSkill(
  args: Record<string, unknown>,
  library: SkillLibrary,
  approver: Approver & { backupDir: string },
  settings?: SkillSettings,
): Promise<ToolResult> {
  const name = oneLine(asText(args.name)).slice(0, skillLimits.name)
  const text = { name, description: asText(args.description).trim(), body: asText(args.instructions).trim() }
  const { done, failed } = skillResults('save', name)
  // The values are trimmed by now, so one of only spaces counts as missing.
  if (Object.values(text).includes('')) {
    return failed('Error: name, description and instructions are all needed.', translate('技能缺少名字、说明或内容'))
  }
  // Entries without a string path and content are dropped first and take up none of the 20 places.
  // Of 22 good ones, 20 are written and the last 2 are named in the answer.
  const given = listOf(args.files).filter(isExtraFile)
  const files = given.slice(0, mostFiles)
  // The settings are needed for `enabled` of the old skill, which decides the closing sentence.
  const own = library.listSkills(settings).filter(({ source }) => source === 'tavrin')
  const old = findSkill(own, name)
  const { dir, file, markdown } = draftSkill(library, text, old)

  // SKILL.md goes in first, so it is also compared and written first. Setting a path again would
  // replace its content, hence the check below.
  const parts = new Map([[file, markdown]])
  for (const { path, content } of files) {
    const place = safeSkillPath(dir, path)
    // The name is judged after the path is resolved. Otherwise "./skill.md" or "a/../SKILL.md"
    // could replace the drafted markdown, along with its name and description.
    if (!place || isSkillFileName(relative(dir, place))) {
      return failed(`Error: "${path}" is not a path inside the skill's folder.`, translate('文件路径不对'))
    }
    parts.set(place, content)
  }

  // The comparison has to be made before the question, as it is part of what the user agrees to
  // and needs the old content.
  if (!(await approveAction(approver, approvalOf(text, files, old, await changesOf(dir, parts))))) {
    return { ...failed('The user declined saving this skill.', translate('你拒绝了')), denied: true }
  }
  try {
    // A loop of its own, before any writing: when one copy fails, the error leaves all the files
    // as they were. New files have nothing to copy.
    for (const path of parts.keys()) if (await isThere(path)) await backupFile(approver, realPathOf(path))
    for (const [path, content] of parts) writeSkillPart(path, content)
  } catch (error) {
    const message = messageOf(error)
    return failed(`Error: could not save the skill: ${message}`, translate('保存失败：{0}', message))
  }
  // For a new skill `old` is undefined, which is not false, so it is said to be usable. Only a
  // changed skill that was switched off gets the other sentence.
  const saved = `Saved the skill "${name}" in ${dir}${filesText(files.length)}. ${old?.enabled === false ? isOff : isOn}`
  return done(saved + leftOutText(given.slice(mostFiles)), { path: dir, created: !old })
}

function isExtraFile(value: unknown): value is ExtraFile {
  return isRecord(value) && typeof value.path === 'string' && typeof value.content === 'string'
}

function approvalOf(
  { name, description }: { name: string; description: string },
  files: ExtraFile[],
  old: SkillOnDisk | undefined,
  diff: DiffRow[],
): WriteApproval {
  const paths = files.map(({ path }) => path).join(translate('、'))
  // The title tells a change from a new skill. The detail lists the extra files by path, or gives
  // the description when there are none.
  return {
    risk: 'write',
    once: true, // later conversations go by it
    title: translate(old ? '修改技能「{0}」' : '新建技能「{0}」', name),
    detail: files.length > 0 ? translate('还有 {0} 个文件：{1}', files.length, paths) : description,
    created: !old,
    diff,
  }
}

/** In bytes. To compare more would hold up the program. */
const mostCompared = 1_048_576

/**
 * Makes one run of rows for all the parts, in the order of the map. Each extra file starts with an
 * "@" row holding its path; the rows of SKILL.md have no such heading.
 */
async function changesOf(dir: string, parts: ReadonlyMap<string, string>): Promise<DiffRow[]> {
  const rows: DiffRow[] = []
  for (const [path, content] of parts) {
    const name = relative(dir, path)
    if (!isSkillFileName(name)) rows.push({ t: '@', s: name })
    // A file that isn't there yet has size 0, as stat fails and the default applies.
    const { size = 0 } = (await stat(path).catch(() => null)) ?? {}
    // Null stands for content that can't be shown: too large or unreadable. An empty buffer is
    // still truthy, so a new or empty file doesn't fall under that.
    const held = size > mostCompared ? null : size === 0 ? Buffer.alloc(0) : await readFile(path).catch(() => null)
    const isText = held && !looksBinary(held) // what is none is replaced all the same
    if (!isText) rows.push({ t: '@', s: translate('…原来的内容（{0}）没法逐行比较', sizeText(size)) })
    // Without readable old text the comparison is with an empty one, so the new lines all show as
    // added, below the notice with the old size.
    rows.push(...lineDiff(isText ? decodeTextBytes(held) : '', content).diff)
  }
  return rows
}

const isOn = "It can be used from the next message on; the user can see and edit it in Tavrin's settings (技能)."
const isOff = "The user has switched it off: it can be used once they switch it on in Tavrin's settings (技能)."

function filesText(count: number): string {
  return count > 0 ? ` (with ${count} more ${count === 1 ? 'file' : 'files'})` : ''
}

/**
 * Gives the paths, not just a number, so the model can send these files in another call.
 */
function leftOutText(files: ExtraFile[]): string {
  if (files.length === 0) return ''
  const paths = files.map(({ path }) => path).join(', ')
  return ` One call writes at most ${mostFiles} files, so these were left out (call save_skill again to add them): ${paths}.`
}
