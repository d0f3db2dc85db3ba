// Draws the pictures of the desk pet: every part of duck.svg as far as its box goes. Run it after changing the drawing;
// the pictures are kept in git.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'

const folder = join(import.meta.dirname, '../renderer/pet')
const drawing = readFileSync(join(folder, 'duck.svg'), 'utf8')
const boxes = JSON.parse(readFileSync(join(folder, 'boxes.json'), 'utf8'))

/** Sharp on a screen with three times the usual pixels, where the duck is 68 px high. */
const scale = 1 / 4

for (const [name, [left, top, width, height]] of Object.entries(boxes)) {
  const [, shapes] = new RegExp(`<g id="${name}">(.*?)</g>`, 's').exec(drawing) ?? []
  if (!shapes) throw new Error(`duck.svg has no part "${name}"`)
  const size = `width="${width * scale}" height="${height * scale}"`
  const part = `<svg xmlns="http://www.w3.org/2000/svg" ${size} viewBox="${left} ${top} ${width} ${height}">${shapes}</svg>`
  await sharp(Buffer.from(part))
    .webp({ quality: 90, alphaQuality: 100 })
    .toFile(join(folder, `pictures/${name}.webp`))
}
