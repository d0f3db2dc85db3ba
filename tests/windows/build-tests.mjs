// Reading our many modules one by one takes Wine several times as long as all tests together. So the tests are put
// together outside it, with what they share in common pieces.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { build } from 'vite'
import { bundled } from '../../scripts/bundled.mjs'
import { external } from '../../scripts/shipped.mjs'

const root = join(import.meta.dirname, '../..')

/** What depends on the system: its paths, files and programs. All else is the same in every Node.js. */
const areas = [
  ...['desktop/', 'main/shell/', 'main/skills/', 'main/workspace/', 'main/safety/', 'main/account/'],
  ...['main/capture/', 'main/schedule/'],
  ...['main/chat/media/', 'main/computer/apps/', 'main/local/local', 'main/mcp/imports/', 'main/mcp/process/'],
  ...['main/memory/files/', 'main/models/service/request-body', 'main/slides/pptx/write-deck', 'main/studio/'],
  ...['main/updates/'],
]

/** Puts unit tests into a folder: those whose path holds one of the words, else those of all areas above. */
export async function buildTests(words, outDir) {
  const files = ['shared', 'desktop', 'main', 'bridges'].flatMap(folder =>
    readdirSync(join(root, folder), { recursive: true }).map(name => join(folder, name)),
  )
  const chosen = files.filter(
    file =>
      /(?<!\.browser)\.test\.(ts|mjs)$/.test(file) &&
      !/^desktop\/(linux|darwin)\//.test(file) &&
      (words.length === 0 ? areas.some(area => file.startsWith(area)) : words.some(word => file.includes(word))) &&
      // What replaces a module needs it apart from the others, or has to come before them.
      !/\bvi\.(mock|doMock|hoisted)\(/.test(readFileSync(join(root, file), 'utf8')),
  )
  const entries = new Map([...chosen, 'tests/set-up.ts'].map(file => [file.replace(/\.\w+$/, ''), file]))
  await build({
    root,
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    plugins: [bundled(), places],
    ssr: { noExternal: true, external: [...external, 'vitest', 'vite', 'typescript'] },
    build: {
      ssr: true,
      outDir,
      target: 'node20',
      minify: false,
      sourcemap: 'inline',
      rolldownOptions: {
        input: Object.fromEntries([...entries].map(([name, file]) => [name, join(root, file)])),
        output: { entryFileNames: 'pieces/[name].js', chunkFileNames: 'pieces/[name]-[hash].js' },
        checks: { bundlerTimings: false },
      },
    },
  })
  // A piece may need another one that begins with a test. Loaded by Vitest itself, that one would be there twice.
  for (const name of entries.keys()) {
    const file = join(outDir, `${name}.js`)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, `import ${JSON.stringify(`file:///Z:${join(outDir, 'pieces', `${name}.js`)}`)}\n`)
  }
}

/** A module still lies where it lay, as far as it can tell. */
const places = {
  name: 'places',
  transform: {
    filter: { code: 'import.meta.' },
    handler(code, id) {
      if (id.includes('\0')) return
      const file = `Z:${id.split('?')[0].replaceAll('/', '\\')}`
      return code
        .replaceAll('import.meta.dirname', JSON.stringify(file.slice(0, file.lastIndexOf('\\'))))
        .replaceAll('import.meta.filename', JSON.stringify(file))
        .replaceAll('import.meta.url', JSON.stringify(`file:///Z:${id.split('?')[0]}`))
    },
  },
}
