import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'

const folder = join(import.meta.dirname, '../node_modules/@phosphor-icons/react/dist/defs')
const name = 'virtual:icon-outlines'

/** `import outlines from 'virtual:icon-outlines'` gives the filled form of every icon as SVG path data, by names such as "shopping-cart". */
export const iconOutlines = () => ({
  name: 'icon-outlines',
  resolveId: id => (id === name ? `\0${name}` : null),
  async load(id) {
    if (id !== `\0${name}`) return null
    const files = (await readdir(folder)).filter(file => file.endsWith('.es.js'))
    const outlines = await Promise.all(
      files.map(async file => {
        const [, filled = ''] = (await readFile(join(folder, file), 'utf8')).split('"fill",')
        const paths = [...filled.split('"light",')[0].matchAll(/\bd: "([^"]+)"/g)].map(([, path]) => path)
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
