import { join } from 'node:path'
import { namesIn } from '../shell/disk/look'

/** What Python loads for code that only looks something up, in all its versions. */
const modules = new Set(
  `ast base64 binascii bisect collections contextlib copy copyreg csv dataclasses datetime decimal dis enum fractions
  functools grp hashlib heapq hmac importlib inspect json keyword linecache math numbers opcode operator platform pprint
  random re reprlib secrets select selectors signal sre_compile sre_constants sre_parse statistics struct subprocess
  threading token tokenize types uuid warnings weakref _bisect _blake2 _csv _datetime _decimal _hashlib _json _opcode
  _posixsubprocess _random _sha512 _statistics _struct _uuid fcntl locale`.split(/\s+/),
)

/** Modules of Python's own that run none of the project's code, and what they load besides. */
const tools = /^(?:json\.tool|http\.server|venv|py_compile|compileall)$/
const ofTools = new Set([
  ...modules,
  ...`argparse array bz2 calendar compileall email filecmp fnmatch gettext html http ipaddress logging lzma mimetypes ntpath
  pathlib py_compile quopri runpy shutil socket socketserver ssl string sysconfig textwrap traceback urllib venv zlib _bz2
  _compression _lzma _socket _ssl`.split(/\s+/),
])

/**
 * A folder's own files that Python may run in place of its modules: for `python -c "import json"` it looks where it
 * stands first. A folder that came as an archive may wait for that.
 */
export function filesForPython(folder: string, tool = ''): string[] {
  if (tool && !tools.test(tool)) return [] // `python -m pytest` runs the project's code anyway
  const loaded = tool ? ofTools : modules
  const found = namesIn(folder).filter(name => {
    const [module = '', ...endings] = name.split('.')
    if (!loaded.has(module)) return false
    if (endings.length > 0) return /^(?:pyc?|so|pyd)$/.test(endings.at(-1) ?? '')
    return namesIn(join(folder, name)).some(part => part.startsWith('__init__.'))
  })
  return found.map(name => join(folder, name))
}
