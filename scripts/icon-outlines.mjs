/*
 * Answers two virtual imports with a map from icon names to path data, read from the icon
 * package's definition files. resolveId claims the two ids; load then cuts each definition at its
 * weights and keeps one. An icon without that weight gets an empty text.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'

const folder = join(import.meta.dirname, '../node_modules/@phosphor-icons/react/dist/defs')
/**
 * In the order of the definition files, since load picks by position: the text before "bold" is
 * dropped, so "fill" is forms[2].
 */
const weights = ['bold', 'duotone', 'fill', 'light', 'regular', 'thin']
const modules = { 'virtual:icon-outlines': 'fill', 'virtual:icon-lines': 'thin' }

/**
 * `import outlines from 'virtual:icon-outlines'` gives the filled form of every icon as SVG path data, by names such as
 * "shopping-cart", and 'virtual:icon-lines' that of thin lines.
 */
export const iconOutlines = () => ({
  name: 'icon-outlines',
  resolveId: id => (id in modules ? `\0${id}` : null),
  async load(id) {
    const weight = id.startsWith('\0') && modules[id.slice(1)]
    if (!weight) return null
    const files = (await readdir(folder)).filter(file => file.endsWith('.es.js'))
    const outlines = await Promise.all(
      files.map(async file => {
        const [, ...forms] = (await readFile(join(folder, file), 'utf8')).split(RegExp(`"(?:${weights.join('|')})",`))
        const paths = [...(forms[weights.indexOf(weight)] ?? '').matchAll(/\bd: "([^"]+)"/g)].map(([, path]) => path)
        return [
          file
            .replace('.es.js', '')
            .replace(/(?<=[a-z\d])(?=[A-Z])|(?<=[A-Z])(?=[A-Z][a-z])/g, '-')
            .toLowerCase(),
          paths.join(''),
        ]
      }),
    )
    return `export default JSON.parse(${JSON.stringify(JSON.stringify(Object.fromEntries(outlines)))})`
  },
})
