import type { Dirent } from 'node:fs'
import { join, relative, resolve } from 'node:path'
import { entriesIn, isInsideFolders, statsOf } from '../../shell'
import { findSkillFile, isSkillFileName } from './skill-file'

/** What tools leave behind, unless there is a SKILL.md in it: it is no skill, and no part of one. */
export const skillSkipFolders = new Set(['node_modules', '.git', '__pycache__', '.venv', 'venv', 'dist', 'build'])

const deepestFolder = 4
/** An open folder may hold any number of them, and is looked through before every message. */
export const mostFolders = 2000

/** The files beside a SKILL.md, as paths from its folder with "/" between the names. */
export function listSkillFiles(dir: string, most = 200): string[] {
  const files: string[] = []
  let folders = 0
  const walk = (below: string, depth: number) => {
    if (++folders > mostFolders) return
    for (const { name, path, kind, isLink } of entriesOf(join(dir, below))) {
      if (files.length >= most) return
      if (isLink && !isInsideFolders(path, [dir])) continue
      if (kind === 'folder' && depth < deepestFolder) walk(`${below}${name}/`, depth + 1)
      if (kind === 'file' && (depth > 0 || !isSkillFileName(name))) files.push(below + name)
    }
  }
  walk('', 0)
  return files
}

/**
 * The place that a path from outside means within a skill's folder, or null when it leads elsewhere, also by a link: the
 * skills of an open folder are written by strangers, and are read without asking.
 */
export function safeSkillPath(dir: string, wanted: string): string | null {
  const below = wanted.replaceAll('\\', '/').replace(/^\.\//, '').trim()
  if (/^(\/|[a-z]:)|\0/i.test(below)) return null
  const path = resolve(dir, below)
  const way = relative(dir, path)
  return way !== '' && !/^\.\.($|[\\/])/.test(way) && isInsideFolders(path, [dir]) ? path : null
}

interface Entry {
  name: string
  path: string
  /** Of a link: what it leads to. */
  kind: 'file' | 'folder' | 'other'
  isLink: boolean
}

let collator: Intl.Collator | undefined

/** What counts of a folder's content, in the order of the names. Nothing when it can't be read. */
export function entriesOf(dir: string): Entry[] {
  const { compare } = (collator ??= new Intl.Collator())
  return entriesIn(dir)
    .filter(({ name }) => !(name.startsWith('.') || skillSkipFolders.has(name)) || findSkillFile(join(dir, name)))
    .sort((a, b) => compare(a.name, b.name))
    .map(entry => entryOf(entry, join(dir, entry.name)))
}

function entryOf(entry: Dirent, path: string): Entry {
  const isLink = entry.isSymbolicLink()
  const real = isLink ? statsOf(path) : entry
  return { name: entry.name, path, isLink, kind: real?.isFile() ? 'file' : real?.isDirectory() ? 'folder' : 'other' }
}
