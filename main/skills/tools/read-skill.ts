/*
 * Loads a skill's instructions for the model and reads single files from its folder. Both ways
 * first find the skill by name among those of the turn, and turn expected failures into results
 * with a text for the model and a short one for the card. Loading adds a list of the folder's
 * files, whose paths the model can then pass back to read one. Long texts are cut and the cut is
 * marked.
 */
import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { sizeText } from '../../../shared/basics/format'
import { asText, firstCharacters, messageOf } from '../../../shared/basics/values'
import { looksBinary } from '../../../shared/formats/older-encoding'
import { textBlock } from '../../../shared/model-texts/text-block'
import type { ApprovalMode } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { NeedsLeave, type Reader, readForModel } from '../../workspace'
import { parseSkillFile, type SkillFile } from '../disk/skill-file'
import { listSkillFiles, safeSkillPath } from '../disk/skill-folder'
import { findSkill, type SkillOnDisk } from '../disk/skill-library'
import { skillResults } from './skill-result'

export const useSkillToolDef = functionTool(
  'use_skill',
  'Loads a skill from the list in your instructions: its full instructions, and the files in its folder. Call it before doing a task the skill is for, and follow what it says.',
  { name: toolArgument.text("The skill's name, as listed") },
  ['name'],
)

export const readSkillFileToolDef = functionTool(
  'read_skill_file',
  "Reads a file in a skill's folder: a reference, template or script that the skill's instructions mention.",
  {
    name: toolArgument.text("The skill's name"),
    path: toolArgument.text(
      "The file's path inside the skill's folder, as use_skill listed it (e.g. reference/forms.md)",
    ),
  },
  ['name', 'path'],
)

type Args = Record<string, unknown>

/**
 * In characters, not bytes, for the body of a skill as for a file that is read.
 */
const longestText = 60_000
const mostFiles = 80
/** What it is written in shows only in the whole of it. */
const largestFile = 50 * 1024 * 1024

/** `commands`: the model may run commands in this turn. */
export async function runUseSkill(args: Args, skills: readonly SkillOnDisk[], commands: boolean): Promise<ToolResult> {
  const asked = asText(args.name).trim()
  const skill = findSkill(skills, asked)
  // A found skill gives the card its own spelling, so "report" shows as "Report"; otherwise the
  // name asked for stands there.
  const { done, failed } = skillResults('use', skill?.name ?? asked)
  if (!skill) {
    // Naming the skills lets the model correct a wrong name in its next call.
    const names = skills.map(({ name }) => name).join(', ') || '(none)'
    return failed(`Error: there is no skill named "${asked}". The skills are: ${names}.`, translate('没有这个技能'))
  }
  let file: SkillFile
  try {
    // The file is read at each call, as it may have changed or gone since the skills were listed.
    // A failure to read or parse it ends as a failed result.
    file = parseSkillFile(decodeTextBytes(await readFile(skill.file)))
  } catch (error) {
    return failed(`Error: could not read the skill: ${messageOf(error)}`, translate('读不了这个技能'))
  }
  const body = file.body.trim()
  const text =
    body.length > longestText ? `${firstCharacters(body, longestText)}\n…(the rest of SKILL.md was left out)` : body
  const blocks = [
    textBlock('skill', `\n${text}\n`, { name: skill.name, folder: skill.dir }),
    ...(await aboutFiles(skill.dir, commands)),
  ]
  const result = done(blocks.filter(Boolean).join('\n\n'), { path: skill.dir })
  // The field is left out when the skill names no tools, rather than given as an empty list.
  return file.tools.length > 0 ? { ...result, tools: file.tools } : result
}

async function aboutFiles(dir: string, commands: boolean): Promise<string[]> {
  const files = listSkillFiles(dir, mostFiles)
  if (files.length === 0) return []
  const running = commands ? '; scripts can be run with run_command, by their full path in the folder above' : ''
  const list = `Files in the skill's folder (read them with read_skill_file when the instructions call for them${running}):\n${await fileLines(dir, files)}`
  // The notice is for skills with at least one script, judged by the ending: bin/run.sh brings it,
  // a folder with only reference/forms.md doesn't.
  if (commands || !files.some(name => /\.(py|js|mjs|ts|sh|ps1|bat|rb)$/i.test(name))) return [list]
  return [
    list,
    "Running commands is switched off in this conversation, so its scripts can't be run here; read them and do what they do in other ways, or tell the user they can open a folder and switch on running commands.",
  ]
}

export async function runReadSkillFile(
  args: Args,
  skills: readonly SkillOnDisk[],
  mode: ApprovalMode,
): Promise<ToolResult> {
  const asked = asText(args.name).trim()
  const wanted = asText(args.path)
  const skill = findSkill(skills, asked)
  const { done, failed } = skillResults('read', skill?.name ?? asked)
  if (!skill) return failed(`Error: there is no skill named "${asked}".`, translate('没有这个技能'))
  // Checked before the disk is touched: a path such as "../a.md" gives nothing here and is
  // refused.
  const path = safeSkillPath(skill.dir, wanted)
  if (!path) return failed(`Error: "${wanted}" is not a file in the skill's folder.`, translate('不在技能的文件夹里'))
  // The message of NeedsLeave goes to the model as the text. Any other error, such as that of stat
  // for a missing file, becomes null and is told as a missing file.
  const text = await contentOf(path, wanted, { roots: [skill.dir], mode }).catch(error =>
    error instanceof NeedsLeave ? error.message : null,
  )
  // Compared with null because an empty file gives an empty string, which is a proper answer.
  if (text !== null) return done(text, { path })
  return failed(`Error: there is no file "${wanted}" in the skill's folder.`, translate('没有这个文件'))
}

/**
 * Tells what stands at the path, or null when it is neither a folder nor a regular file. The order
 * matters: kind and size are known from stat before any content is read, and binary content is
 * turned away before decoding.
 */
async function contentOf(path: string, name: string, reader: Reader): Promise<string | null> {
  const found = await stat(path)
  if (found.isDirectory()) {
    // Takes off a slash at the end, so "bin" and "bin/" both give "bin/ holds:".
    return `${name.replace(/\/$/, '')}/ holds:\n${(await fileLines(path, listSkillFiles(path, mostFiles))) || '(nothing)'}`
  }
  if (!found.isFile()) return null // reading a pipe would never end
  if (found.size > largestFile) return `${name} is too large to be read (${sizeText(found.size)}).`
  const bytes = await readForModel(path, reader, largestFile)
  if (looksBinary(bytes)) return `${name} is a binary file (${sizeText(found.size)}); it can't be read as text.`
  const text = decodeTextBytes(bytes)
  if (text.length <= longestText) return text
  return `${firstCharacters(text, longestText)}\n…(truncated: the first ${longestText} of ${text.length} characters)`
}

/**
 * One line for each file, with its size. The sizes are fetched side by side, but Promise.all keeps
 * the order of the names.
 */
async function fileLines(dir: string, files: string[]): Promise<string> {
  const lines = files.map(async name => {
    // A file that went away after it was listed counts as 0 bytes instead of failing the whole
    // list.
    const found = await stat(join(dir, name)).catch(() => null)
    return `- ${name} (${sizeText(found?.size ?? 0)})`
  })
  return (await Promise.all(lines)).join('\n')
}
