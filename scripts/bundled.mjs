import { build } from 'vite'
import { external } from './shipped.mjs'

/** The bundler would complain at the first start: on a slow computer that it took long, and of a package's `eval`. */
export const checks = { bundlerTimings: false, eval: false }

/** Who enters by a door gets only what he takes from there: no file of ours does anything by being imported. */
export const treeshake = { moduleSideEffects: [{ test: /^(?!.*node_modules).*\.ts$/, sideEffects: false }] }

/** A module with all that it imports, also what it imports on first use, as one piece of code. */
export async function oneScript(options, format) {
  const [result] = [
    await build({
      configFile: false,
      logLevel: 'warn',
      publicDir: false,
      plugins: [bundled()],
      ssr: { noExternal: true, external },
      build: {
        write: false,
        rolldownOptions: { output: { format, codeSplitting: false }, checks, treeshake },
        ...options,
      },
    }),
  ].flat()
  return result.output[0]
}

/** For a thread of the main process. */
const thread = entry => oneScript({ target: 'node20', ssr: entry }, 'cjs')

const kinds = {
  /** For a page. */
  '?bundle': entry =>
    oneScript({
      target: 'chrome120',
      minify: true,
      lib: { entry, formats: ['iife'], name: 'layer' },
      rolldownOptions: { checks },
    }),
  '?thread': thread,
  /** In the program a file, which the thread reads itself: a long text would hold up whoever hands it over. */
  '?thread-file': thread,
}

/** `import text from './in-page/port?bundle'` gives a module with all that it imports, as one script text. */
export const bundled = () => ({
  name: 'bundled',
  enforce: 'pre',
  async load(id) {
    const kind = Object.keys(kinds).find(end => id.endsWith(end))
    if (!kind) return null
    const chunk = await kinds[kind](id.slice(0, -kind.length))
    for (const path of chunk.moduleIds) if (!path.startsWith('\0')) this.addWatchFile(path)
    if (kind !== '?thread-file' || !this.environment.config.build.emitAssets) {
      return `export default ${JSON.stringify(chunk.code)}`
    }
    const file = this.emitFile({ type: 'asset', name: 'thread.cjs', source: chunk.code })
    return `export default import.meta.ROLLUP_FILE_URL_${file}`
  },
  /** Vite looks for all files on a server. */
  resolveFileUrl: ({ relativePath }) => `new URL(${JSON.stringify(relativePath)}, import.meta.url)`,
})
