/** The program "tavrin-hands" for Windows. desktop/hands/protocol.ts tells what it speaks. */
import { Mouse } from '../../hands/mouse'
import { say, serveHands } from '../../hands/serve'
import { countEverywhereInPixels } from '../calls/library'
import { rankOf, rankOfAdministrators } from '../calls/processes'
import { monitors } from '../calls/screen'
import { serveControls } from './controls'
import { Input } from './input'
import { WindowsKeyboard } from './keyboard'
import { topLevels } from './top-levels'

countEverywhereInPixels() // some controls are found by threads of Windows' own
if (process.argv.includes('--uia')) serveControls()
else {
  const input = new Input(() => say({ ev: 'user' }))
  const keyboard = new WindowsKeyboard(input)
  serveHands({
    hello: async () => ({ dpi: 96 * (monitors()[0]?.scale ?? 1), admin: rankOf(process.pid) >= rankOfAdministrators }),
    input,
    windows: topLevels,
    keyboard,
    mouse: new Mouse(input, keyboard),
  })
}
