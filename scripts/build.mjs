// Builds dist/, the program's own folder at run time: main/, renderer/, bridges/ and the shipped folders.
import { existsSync, mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { basename, dirname, extname, join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from 'vite'
import { deleteFile, deleteTree } from '../desktop/system/delete-files.mjs'
import { bundled, checks, oneScript, treeshake } from './bundled.mjs'
import { iconOutlines } from './icon-outlines.mjs'
import { untilUnused } from './setup.mjs'
import { builtMark, copies, external, folders, programs } from './shipped.mjs'

const root = join(import.meta.dirname, '..')
const dist = join(root, 'dist')

const common = {
  worker: { format: 'es', rolldownOptions: { checks } },
  root,
  configFile: false,
  logLevel: 'warn',
  json: { namedExports: false, stringify: true }, // the English texts are read sooner as JSON than as a script
}

const pagesConfig = (names, output = {}) => ({
  ...common,
  root: join(root, 'renderer'),
  base: './',
  plugins: [iconOutlines()],
  build: {
    outDir: join(dist, 'renderer'),
    emptyOutDir: false,
    target: 'chrome120',
    chunkSizeWarningLimit: 10_000,
    modulePreload: { polyfill: false },
    rolldownOptions: { input: names.map(name => join(root, 'renderer', name)), checks, output },
  },
})

/** Each becomes one file with all that it imports, since a hundred small ones take longer. */
const asOneFile = entries => ({
  codeSplitting: {
    groups: entries.map((path, i) => ({
      name: basename(path, extname(path)),
      test: new RegExp(`/${path.replace('.', '[.]')}$`),
      priority: entries.length - i,
    })),
  },
})

const mainPage = 'index.html'

/** Every HTML file in renderer/ is a page. The one that a start waits for shares no file with the others. */
export const pageConfigs = () => [
  pagesConfig([mainPage], asOneFile(['renderer/app/main.tsx'])),
  pagesConfig(readdirSync(join(root, 'renderer')).filter(name => name.endsWith('.html') && name !== mainPage)),
]

/** The main process, with nearly all packages inside: loading them one by one costs 0.14 s at every start. */
export const mainConfig = () => ({
  ...common,
  plugins: [bundled()],
  ssr: { noExternal: true, external },
  build: {
    ssr: true,
    emitAssets: true, // the scripts of threads
    outDir: join(dist, 'main'),
    emptyOutDir: false,
    target: 'node20',
    minify: false,
    rolldownOptions: {
      input: { start: join(root, 'main/start.ts') },
      checks,
      treeshake,
      output: asOneFile(['main/shell/run-program.ts', 'main/shell/open-program.ts', 'main/areas.ts']),
    },
  },
})

/** Each bridge becomes one script text, handed to its page before any script of the page runs. */
const bridgeConfig = file => ({
  ...common,
  publicDir: false,
  build: {
    outDir: join(dist, 'bridges'),
    emptyOutDir: false,
    target: 'chrome120',
    lib: {
      entry: join(root, 'bridges', file),
      formats: ['iife'],
      name: 'bridge',
      fileName: () => `${basename(file, '.ts')}.js`,
    },
    rolldownOptions: { checks },
  },
})

export const bridgeConfigs = () =>
  readdirSync(join(root, 'bridges'))
    .filter(name => name.endsWith('.ts') && !name.endsWith('.test.ts'))
    .map(bridgeConfig)

/** Node takes a file without an ending for what its first lines look like, so it runs wherever it is copied to. */
export async function buildProgram({ from, to }) {
  const file = resolve(dist, to)
  const { code } = await oneScript({ target: 'node20', ssr: resolve(root, from) }, 'es')
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, `#!/usr/bin/env node\n${code}`, { mode: 0o755 })
}

export async function buildShipped() {
  for (const name of folders) {
    deleteTree(join(dist, name))
    if (existsSync(join(root, name))) await cp(join(root, name), join(dist, name), { recursive: true })
  }
  for (const { from, to } of copies) await cp(join(root, from), join(dist, to), { recursive: true })
  await Promise.all(programs.map(buildProgram))
}

export async function buildAll() {
  const [mark, began] = [join(dist, builtMark), new Date()]
  deleteFile(mark)
  for (const name of ['main', 'renderer', 'bridges']) deleteTree(join(dist, name))
  await Promise.all([...pageConfigs(), mainConfig(), ...bridgeConfigs()].map(config => build(config)))
  await buildShipped()
  writeFileSync(mark, '')
  utimesSync(mark, began, began) // what was edited meanwhile may not be in it
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await untilUnused()
  await buildAll()
}
