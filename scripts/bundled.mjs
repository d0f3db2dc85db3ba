import { build } from 'vite'

/** `import text from './page/port?bundle'` gives a module with all that it imports, as one script text for a page. */
export const bundled = () => ({
  name: 'bundled',
  enforce: 'pre',
  async load(id) {
    if (!id.endsWith('?bundle')) return null
    const [result] = await build({
      configFile: false,
      logLevel: 'warn',
      publicDir: false,
      build: {
        write: false,
        minify: true,
        target: 'chrome120',
        lib: { entry: id.slice(0, -'?bundle'.length), formats: ['iife'], name: 'layer' },
      },
    })
    const [chunk] = result.output
    for (const path of chunk.moduleIds) if (!path.startsWith('\0')) this.addWatchFile(path)
    return `export default ${JSON.stringify(chunk.code)}`
  },
})
