import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import { SkillLibrary } from './disk/skill-library'

/** A folder with these files, which is gone after the test. Own skills lie in "skills", shipped ones in "app/skills". */
export function skillsOnDisk(files: Record<string, string | Uint8Array> = {}) {
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'skills-')))
  onTestFinished(() => rmSync(root, { recursive: true, force: true }))
  const at = (path: string) => join(root, path)
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(at(path)), { recursive: true })
    writeFileSync(at(path), content)
  }
  return { at, library: new SkillLibrary({ own: at('skills'), builtin: at('app/skills'), home: at('home') }) }
}

export function skillFile(name: string, more = '', body = 'Do it.'): string {
  return `---\nname: ${name}\ndescription: For ${name}.\n${more}---\n\n${body}\n`
}
