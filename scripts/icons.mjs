// Draws the program's pictures from icons/logo.svg. Run it after changing the logo; the pictures are kept in git.
import { join } from 'node:path'
import sharp from 'sharp'

const icons = join(import.meta.dirname, '../icons')

/** Windows, notices and pages share one picture; the tray shows its own at 16 to 32 px. */
const pictures = { 'logo.png': 512, 'tray.png': 64 }

for (const [name, size] of Object.entries(pictures)) {
  const density = (72 * size) / 100 // the drawing is 100 units wide: drawn at its final size, nothing is scaled up
  await sharp(join(icons, 'logo.svg'), { density })
    .resize(size, size)
    .png({ compressionLevel: 9 })
    .toFile(join(icons, name))
}
