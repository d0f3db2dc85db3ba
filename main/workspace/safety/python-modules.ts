import { join } from 'node:path'
import { namesIn } from '../../shell/disk/look'

/** What Python loads for code that only looks something up, in all its versions. */
const modules = new Set(
  `ast base64 binascii bisect collections contextlib copy copyreg csv dataclasses datetime decimal dis enum fractions
  functools grp hashlib heapq hmac importlib inspect json keyword linecache math numbers opcode operator platform pprint
  random re reprlib secrets select selectors signal sre_compile sre_constants sre_parse statistics struct subprocess
  threading token tokenize types uuid warnings weakref`.split(/\s+/),
)

/**
 * A folder's own files that Python may run in place of its modules: for `python -c "import json"` it looks where it
 * stands first. A folder that came as an archive may wait for that.
 */
export function filesForPython(folder: string): string[] {
  const found = namesIn(folder).filter(name => {
    const [module = '', ...endings] = name.split('.')
    if (!modules.has(module)) return false
    if (endings.length > 0) return /^(?:pyc?|so|pyd)$/.test(endings.at(-1) ?? '')
    return namesIn(join(folder, name)).some(part => part.startsWith('__init__.'))
  })
  return found.map(name => join(folder, name))
}
