// Who may import whom. An area or a screen is entered through its door (index.ts), the layers look one way only,
// and no file needs itself by way of others.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join, posix, relative, resolve, sep } from 'node:path'

const root = join(import.meta.dirname, '..')

/** What every area of the main process may use. Code for threads can't take a whole area with it. */
const forThreads = [
  'data/conversations/conversation-files.ts',
  'disk/',
  'media/probe-media.ts',
  'script-engine.ts',
  'work-on.ts',
].map(path => `main/shell/${path}`)
const forAreas = ['shared/', 'desktop/door', 'main/*/door', ...forThreads]

/** From the ground up: each of them sees only those before it. */
const chatRooms = ['requests', 'state', 'media', 'calls', 'honesty', 'steps'].map(name => `main/chat/${name}/`)

/**
 * The rooms, first match wins. `may` lists what a file there imports besides its own room; a plain name means the
 * whole room, `name/door` only its index.ts. `not` takes from that.
 */
const rooms = [
  { in: 'shared/page-port.ts', may: [] },
  { in: 'shared/', may: [] },
  { in: 'desktop/in-page/', may: ['shared/page-port.ts', 'desktop/'] },
  { in: 'desktop/', may: [] },
  { in: 'bridges/', may: ['shared/', 'desktop/in-page/'] },
  { in: 'main/start.ts', may: ['main/shell/run-program.ts', 'main/areas.ts', 'package.json'] },
  { in: 'main/areas.ts', may: ['main/*/door', 'main/tool-table.ts'] },
  { in: 'main/tool-table.ts', may: ['main/*/door', 'main/areas.ts'] },
  { in: 'main/shell/', may: ['shared/', 'desktop/door', 'desktop/early.ts', 'desktop/system/delete-files.mjs'] },
  ...chatRooms.map((room, i) => ({ in: room, may: [...forAreas, 'main/chat/*.ts', ...chatRooms.slice(0, i)] })),
  { in: 'main/safety/', may: forAreas, not: ['main/workspace/'] },
  { in: 'main/*/', may: forAreas },
  { in: 'renderer/kit/', may: ['shared/'] },
  { in: 'renderer/documents/', may: ['shared/', 'renderer/kit/threads.ts'] },
  { in: 'renderer/media/', may: ['shared/'] },
  { in: 'renderer/state/', may: ['shared/', 'renderer/kit/', 'renderer/documents/door', 'renderer/media/'] },
  { in: 'renderer/content/', may: ['shared/', 'renderer/kit/', 'renderer/state/'] },
  { in: 'renderer/app/', may: ['shared/', 'renderer/'] },
  // A hidden page, which can be ended
  { in: 'renderer/slides/', may: ['shared/', 'renderer/kit/', 'renderer/documents/', 'renderer/content/'] },
  {
    in: 'renderer/*/',
    may: [
      'shared/',
      'renderer/kit/',
      'renderer/documents/door',
      'renderer/documents/word/page.css',
      'renderer/documents/pdf.ts', // whose reader works in a thread of its own
      'renderer/media/',
      'renderer/state/',
      'renderer/content/',
      'renderer/*/door',
    ],
  },
]

/** The part of a path that a pattern covers, or null. One star stands for one folder. */
function covered(pattern, path) {
  const expression = pattern.replace(/[.]/g, '\\.').replace('*', '[^/]+')
  return path.match(new RegExp(`^${expression}`))?.[0] ?? null
}

function allowed(pattern, target) {
  if (!pattern.endsWith('/door')) return covered(pattern, target) !== null
  const room = covered(pattern.replace(/door$/, ''), target)
  return room !== null && target === `${room}index.ts`
}

function* sourceFiles(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) yield* sourceFiles(path)
    else if (/\.tsx?$/.test(entry.name) && !/\.(test|fixture)\.tsx?$/.test(entry.name)) yield path
  }
}

/** The file that a relative import means, as a path from the project's root. */
function targetOf(file, specifier) {
  const base = resolve(dirname(file), specifier.replace(/\?.*$/, ''))
  const found = ['', '.ts', '.tsx', '/index.ts', '/index.tsx']
    .map(end => base + end)
    .find(path => /\.\w+$/.test(path) && existsSync(path))
  return relative(root, found ?? base)
    .split(sep)
    .join(posix.sep)
}

/** Imports that run as soon as the file does: not those of types alone, and not those made on first use. */
const valueImports = /^(?:import|export)(?! type\b)(?: [\w$*, ]*(?:\{[^}]*\})? ?from)? '(\.[^'?\n]*)'/gm

/** One circle for every import that leads back to a file on the way to it. In a circle, someone meets a half-made module. */
function circlesIn(imports) {
  const circles = []
  const done = new Set()
  const visit = (file, way) => {
    if (way.includes(file)) circles.push([...way.slice(way.indexOf(file)), file])
    if (way.includes(file) || done.has(file)) return
    for (const target of imports.get(file) ?? []) visit(target, [...way, file])
    done.add(file)
  }
  for (const file of imports.keys()) visit(file, [])
  return circles
}

const faults = []
const imports = new Map()
for (const top of ['shared', 'desktop', 'main', 'bridges', 'renderer'].filter(name => existsSync(join(root, name)))) {
  for (const file of sourceFiles(join(root, top))) {
    const path = relative(root, file).split(sep).join(posix.sep)
    const room = rooms.find(entry => covered(entry.in, path) !== null)
    if (!room) continue
    const own = covered(room.in, path)
    const text = readFileSync(file, 'utf8')
    imports.set(path, new Set([...text.matchAll(valueImports)].map(([, specifier]) => targetOf(file, specifier))))
    // The build leaves out what nobody takes anything from.
    if (top !== 'renderer' && /^import '\./m.test(text)) faults.push(`${path}: imports a file without taking anything`)
    for (const [, specifier] of text.matchAll(/(?:\bfrom|\bimport|\bimport\()\s*['"]([^'"\n]+)['"]/g)) {
      if (!specifier.startsWith('.')) {
        if (top === 'shared') faults.push(`${path}: shared/ imports nothing but itself, not "${specifier}"`)
        if (top === 'renderer' && specifier.startsWith('node:')) faults.push(`${path}: pages have no "${specifier}"`)
        continue
      }
      const target = targetOf(file, specifier)
      const isOpen =
        room.may.some(pattern => allowed(pattern, target)) && !room.not?.some(path => target.startsWith(path))
      if (target.startsWith(own) || isOpen) continue
      faults.push(`${path}: may not import ${target}`)
    }
  }
}
for (const circle of circlesIn(imports)) faults.push(`a circle of imports: ${circle.join(' → ')}`)
for (const fault of faults) console.error(fault)
if (faults.length > 0) {
  console.error(`\n${faults.length} imports break the rules at the top of scripts/imports.mjs.`)
  process.exit(1)
}
