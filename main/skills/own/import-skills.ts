import { cp, lstat, mkdir, readFile, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join, posix } from 'node:path'
import { messageOf } from '../../../shared/basics/values'
import type { SkillImport } from '../../../shared/skills'
import { translate } from '../../../shared/texts/translate'
import { closedInZip, eachEntryIn, readZipEntries, realPathOf, samePath } from '../../shell'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { findSkillFile, isSkillFileName, parseSkillFile, readSkillFile } from '../disk/skill-file'
import { safeSkillPath, skillSkipFolders } from '../disk/skill-folder'
import { findSkill, type SkillLibrary, skillLimits } from '../disk/skill-library'

const archiveEnding = /\.(zip|skill)$/i
const largestMiB = 200

/** What lies in a folder beside its SKILL.md. */
export interface Company {
  folder: string
  files: number
  size: number
}

/** Whether that is a part of the skill: a SKILL.md that was downloaded lies among all other downloads. */
type AskForCompany = (company: Company) => Promise<boolean>

/** Copies the skills of archives and folders to the user's own. A file that fails doesn't keep the others back. */
export async function importSkillFiles(
  library: SkillLibrary,
  paths: readonly string[],
  comesAlong: AskForCompany,
): Promise<SkillImport> {
  const result: SkillImport = { added: [], taken: [], errors: [] }
  for (const path of paths) {
    try {
      await mkdir(library.ownSkillsDir, { recursive: true, mode: 0o700 })
      const names = archiveEnding.test(path) ? importArchive(library, path) : importFolder(library, path, comesAlong)
      for await (const { name, dir } of names) {
        result.added.push({ id: `tavrin:${basename(dir)}`, name })
        const used = findSkill(library.listSkills(), name.slice(0, skillLimits.name))
        if (used && used.dir !== dir) result.taken.push(name)
      }
    } catch (error) {
      result.errors.push(basename(path) + translate('：{0}', messageOf(error)))
    }
  }
  return result
}

interface Imported {
  name: string
  dir: string
}

/** Dialogs for files can't choose a folder: its SKILL.md stands for it. */
async function* importFolder(library: SkillLibrary, path: string, comesAlong: AskForCompany): AsyncGenerator<Imported> {
  const dir = /skill\.md$/i.test(path) ? dirname(path) : path
  const file = findSkillFile(dir)
  if (!file) throw new Error(translate('这个文件夹里没有 SKILL.md'))
  if (samePath(realPathOf(dirname(dir)), realPathOf(library.ownSkillsDir))) return
  const name = readSkillFile(file)?.name || basename(dir)
  const source = realPathOf(dir)
  const target = library.uniqueSkillDir(name)
  const markdown = join(source, basename(file))
  const belongs = (entry: string) => entry !== markdown && !skillSkipFolders.has(basename(entry))
  const company = await companyIn(source, belongs)
  const isTooLarge = company.size > largestMiB * 1024 * 1024
  if (company.files > 0 && !isTooLarge && (await comesAlong(company))) {
    const filter = (entry: string) => entry === source || belongs(entry)
    await cp(source, target, { recursive: true, verbatimSymlinks: true, filter })
  }
  await writeBelow(target, 'SKILL.md', await readFile(file)) // by its content: a link would lead nowhere from here
  yield { name, dir: target }
  if (isTooLarge) throw new Error(translate('已导入，但旁边的文件超过 {0} MB，没有一起导入', largestMiB))
}

/** Counted no further than up to what is too large. */
async function companyIn(folder: string, belongs: (entry: string) => boolean): Promise<Company> {
  const company: Company = { folder, files: 0, size: 0 }
  const waiting = [folder]
  for (let next = waiting.pop(); next && company.size <= largestMiB * 1024 * 1024; next = waiting.pop()) {
    for await (const entry of eachEntryIn(next)) {
      const path = join(next, entry.name)
      if (!belongs(path)) continue
      if (entry.isDirectory()) waiting.push(path)
      else {
        company.files++
        company.size += (await lstat(path)).size
      }
    }
  }
  return company
}

/** Every folder with a SKILL.md is a skill. A file belongs to the nearest one above it. */
async function* importArchive(library: SkillLibrary, path: string): AsyncGenerator<Imported> {
  const files = await unpackArchive(path)
  const roots = new Map<string, Uint8Array>()
  for (const [name, bytes] of files) {
    const root = name.slice(0, name.lastIndexOf('/') + 1)
    if (isSkillFileName(posix.basename(name)) && !roots.has(root)) roots.set(root, bytes)
  }
  if (roots.size === 0) throw new Error(translate('压缩包里没有找到 SKILL.md'))

  const innerFirst = [...roots.keys()].sort((a, b) => b.length - a.length)
  for (const [root, markdown] of roots) {
    const name =
      parseSkillFile(decodeTextBytes(markdown)).name ||
      posix.basename(root) ||
      basename(path).replace(archiveEnding, '')
    const dir = library.uniqueSkillDir(name)
    for (const [entry, bytes] of files) {
      const below = entry.slice(root.length)
      const belongs = innerFirst.find(folder => entry.startsWith(folder)) === root
      if (belongs && !isSkillFileName(below)) await writeBelow(dir, below, bytes)
    }
    await writeBelow(dir, 'SKILL.md', markdown) // last: half a skill is none
    yield { name, dir }
  }
}

const closedArchive = {
  encrypted: () => translate('这个文件有密码保护，打不开'),
  unusual: () => translate('压缩包的压缩方式不常见，打不开。请重新压缩成普通的 zip'),
}

/** All of it before anything is written: an archive of a few kilobytes can hold gigabytes. */
async function unpackArchive(path: string): Promise<Map<string, Uint8Array>> {
  const tooLarge = () => new Error(translate('压缩包解开后超过 {0} MB，没有导入', largestMiB))
  let room = largestMiB * 1024 * 1024
  if ((await stat(path)).size > 2 * room) throw tooLarge()
  const zip = await readFile(path)
  const closed = closedInZip(zip)
  if (closed) throw new Error(closedArchive[closed]())
  const files = new Map<string, Uint8Array>()
  const entries = readZipEntries(zip)
  const skills = new Set(
    entries.flatMap(({ name }) => (isSkillFileName(posix.basename(name)) ? posix.dirname(name) : [])),
  )
  for (const { name, unpack } of entries) {
    const isLeftOut = (part: string, i: number, parts: string[]) =>
      ['__MACOSX', '..'].includes(part) || (skillSkipFolders.has(part) && !skills.has(parts.slice(0, i + 1).join('/')))
    if (name.split('/').some(isLeftOut)) continue
    const bytes = await unpack(room)
    if (!bytes) throw tooLarge()
    room -= bytes.length
    files.set(name, bytes)
  }
  return files
}

async function writeBelow(dir: string, below: string, bytes: Uint8Array): Promise<void> {
  const path = safeSkillPath(dir, below)
  if (!path) return
  await mkdir(dirname(path), { recursive: true })
  const isScript = bytes[0] === 0x23 && bytes[1] === 0x21 // "#!": instructions may call it by its name alone
  await writeFile(path, bytes, { mode: isScript ? 0o777 : 0o666 }) // less what the system's mask takes away
}
