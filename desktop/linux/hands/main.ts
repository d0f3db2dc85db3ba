/** The program "tavrin-hands" for X11. desktop/hands/protocol.ts tells what it speaks. */
import { Mouse } from '../../hands/mouse'
import { say, serveHands } from '../../hands/serve'
import { scaleOf } from '../screen'
import { connectX11 } from '../x11'
import { Input } from './input'
import { XKeyboard } from './keyboard'
import { TopLevels } from './top-levels'

const x11 = await connectX11()
if (!x11) throw new Error('no X display')
// Without the display nothing here can work, so the process ends with the connection.
x11.client.on('end', () => process.exit(1))
// One program has two roles: with this flag it serves only the controls, and their module is not
// loaded otherwise.
if (process.argv.includes('--uia')) await (await import('./controls')).serveControls(x11)
else {
  // The order matters: the keyboard is built upon both the input and the windows.
  const input = await Input.open(x11, () => say({ ev: 'user' }))
  const windows = await TopLevels.open(x11)
  const keyboard = await XKeyboard.open(x11, input, windows)
  serveHands({
    // A scale of 1.5 is told as 144 dpi.
    hello: async () => ({
      dpi: Math.round(96 * scaleOf(String(await x11.property(x11.root, x11.atom.RESOURCE_MANAGER)))),
      admin: process.getuid?.() === 0,
    }),
    input,
    windows,
    keyboard,
    mouse: new Mouse(input, keyboard),
  })
}
