import { build } from 'vite'

const kinds = {
  /** For a page. */
  '?bundle': entry => ({ target: 'chrome120', minify: true, lib: { entry, formats: ['iife'], name: 'layer' } }),
  /** For a thread of the main process. */
  '?thread': entry => ({ target: 'node20', ssr: entry, rolldownOptions: { output: { format: 'cjs' } } }),
}

/** `import text from './page/port?bundle'` gives a module with all that it imports, as one script text. */
export const bundled = () => ({
  name: 'bundled',
  enforce: 'pre',
  async load(id) {
    const kind = Object.keys(kinds).find(end => id.endsWith(end))
    if (!kind) return null
    const [result] = [
      await build({
        configFile: false,
        logLevel: 'warn',
        publicDir: false,
        ssr: { noExternal: true },
        build: { write: false, ...kinds[kind](id.slice(0, -kind.length)) },
      }),
    ].flat()
    const [chunk] = result.output
    for (const path of chunk.moduleIds) if (!path.startsWith('\0')) this.addWatchFile(path)
    return `export default ${JSON.stringify(chunk.code)}`
  },
})
