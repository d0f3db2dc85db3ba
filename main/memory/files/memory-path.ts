import { lookUp } from '../../../shared/basics/look-up'
import { corePaths } from '../../../shared/memory'

export const memoryFolders = ['topics', 'people', 'projects']

const singulars: Record<string, string> = { topic: 'topics', person: 'people', project: 'projects' }

/** Vowels of Hindi, Thai and others are marks beside their letters. */
const validName = /^(?!.*\.(\.|$))[\p{L}\p{N}][\p{L}\p{M}\p{N}_.-]{0,47}$/u
/** Windows has no files of these names. */
const deviceName = /^(con|prn|aux|nul|(com|lpt)\d)$/

/** The one name of a memory file, however a model spells it. Null for what would lie anywhere else. */
export function normalizeMemoryPath(given: string): string | null {
  const parts = given
    .normalize('NFC')
    .trim()
    .toLowerCase()
    .replaceAll('\\', '/')
    .replace(/^\/*memor(y|ies)\//, '')
    .replace(/\.(md|markdown|txt)$/, '')
    .split('/')
    .filter(part => part !== '')
  if (parts.length === 1 && corePaths.includes(`/${parts[0]}.md`)) return `/${parts[0]}.md`
  const [named = '', subject = '', ...deeper] = parts.length === 1 ? ['topics', ...parts] : parts
  const folder = lookUp(singulars, named) ?? named
  const name = subject.trim().replace(/\s+/g, '-')
  if (deeper.length > 0 || !memoryFolders.includes(folder) || !validName.test(name)) return null
  return `/${folder}/${name}${deviceName.test(name) ? '-1' : ''}.md`
}
