/*
 * Measures the code that sees and works the screen, on a display it opens for itself: how long a
 * masked screenshot takes, how long the event loop stands still meanwhile, and how many clicks
 * arrive where they were aimed. main builds a Computer on a fake platform with a real X11 screen
 * and hands it to two measurements. The screenshots come first, because clicks needs the geometry
 * they return to turn points of the shot into physical ones and back.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import { facts } from '../desktop'
import { FakePlatform } from '../desktop/fake'
import { createX11Screen } from '../desktop/linux/screen'
import { connectX11 } from '../desktop/linux/x11'
import { pictures } from '../desktop/system/pictures'
import { Computer } from '../main/computer/computer'
import { OpenQuestions } from '../main/computer/control/open-questions'
import type { ComputerSession } from '../main/computer/session'
import { type ShotGeometry, toPhysicalPoint, toShotPoint } from '../main/computer/sight/geometry'
import { modelShotUrl } from '../main/computer/sight/pictures'
import { openStores, type Program } from '../main/shell'
import { openDisplay } from '../tests/program/display'
import { XApps } from '../tests/program/x-apps'
import { ms, race, row, times } from './measure'

export async function main(): Promise<void> {
  const display = await openDisplay()
  const before = process.env.DISPLAY
  // connectX11 is given no display name, so the variable has to be set before it runs.
  process.env.DISPLAY = display.name
  const apps = new XApps(display.name)
  const root = mkdtempSync(join(tmpdir(), 'tavrin-'))
  const x11 = await connectX11()
  if (!x11) throw new Error('no display')
  const platform = Object.assign(new FakePlatform(), { pictures, screen: await createX11Screen(x11, pictures) })
  const program = { ...openStores(join(root, 'data')), platform, appDir: 'dist', onMainWindowClosed() {} }
  const computer = new Computer(program as unknown as Program, facts, new OpenQuestions())
  try {
    const shot = await screenshots(computer, computer.getComputerSession('bench'), apps)
    await clicks(computer, shot, apps)
  } finally {
    // What uses the display is closed before the display itself, and the folder goes after both.
    await computer.helper.stop()
    x11.client.terminate()
    apps.close()
    await display.close()
    rmSync(root, { recursive: true })
    // Assigning undefined would store the text "undefined", so a variable that was not set is
    // deleted instead.
    if (before) process.env.DISPLAY = before
    else delete process.env.DISPLAY
  }
}

async function screenshots({ sight }: Computer, session: ComputerSession, apps: XApps): Promise<ShotGeometry> {
  for (let i = 0; i < 12; i++) {
    const key = `app${i}`
    // Each window is 85 pixels further right, at one of four heights: app5 lands at +425+150,
    // app11 at +935+450.
    await apps.terminal(key, `100x36+${i * 85}+${(i % 4) * 150}`)
    // The six odd windows get a view grant and the even ones none, so the shot holds both kinds.
    if (i % 2) session.grants.set(key, { key, name: key, tier: 'view', keys: [key] })
  }
  const { geometry } = await sight.takeScreenshot(session)
  const pauses = monitorEventLoopDelay({ resolution: 1 })
  pauses.enable()
  const { ours } = await race(15, {
    ours: async () => void (await modelShotUrl((await sight.takeScreenshot(session)).picture)),
  })
  pauses.disable() // starting a program holds this process up too
  const { theirs } = await race(7, {
    theirs: async () => void (await apps.run('import', '-window', 'root', '-resize', '1366', 'jpg:/dev/null')),
  })
  row('computer: masked screenshot, 12 windows', ms(ours), `${times(ours, theirs)} ImageMagick, unmasked`, '150 ms')
  // The histogram counts nanoseconds: a max of 12,000,000 is 12 ms.
  row('computer: longest pause meanwhile', ms(pauses.max / 1e6), '', '50 ms')
  return geometry
}

async function clicks({ helper }: Computer, shot: ShotGeometry, apps: XApps): Promise<void> {
  const recorded = await apps.recorder('1700x1100+-40+-40') // its frame lies outside the screen
  // Without the -- the negative coordinates would be read as options.
  await apps.run('xdotool', 'search', '--name', '^recorder$', 'windowmove', '--sync', '--', '-40', '-40')
  const click = async ({ x, y }: { x: number; y: number }) => {
    // The button call carries no coordinates, so the move has to be finished first.
    await helper.ask('move', x, y, 0)
    await helper.ask('button', 'left', 'click', 1, '-')
  }
  const random = (limit: number) => Math.floor(Math.random() * limit)
  const points = Array.from({ length: 1000 }, () => ({ x: random(shot.size.width), y: random(shot.size.height) }))
  for (const point of points) await click(toPhysicalPoint(shot, point))
  const presses = () => recorded().filter(event => event.startsWith('down'))
  // Looks again every 100 ms until all presses are in, and gives up after 50 rounds, about 5 s.
  for (let waited = 0; waited < 50 && presses().length < points.length; waited++) await wait(100)
  // Press i belongs to point i. Both are compared in pixels of the shot, so a press is turned back
  // from physical ones first: from "down 310,205" the text after the last space gives x 310 and y
  // 205.
  const arrived = presses().filter((press, i) => {
    const [x = 0, y = 0] = press.replace(/.* /, '').split(',').map(Number)
    return JSON.stringify(toShotPoint(shot, { x, y })) === JSON.stringify(points[i])
  })
  row('computer: clicks that arrive at their pixel', `${arrived.length} of ${points.length}`, '', 'all')

  const { ours, theirs } = await race(21, {
    ours: async () => {
      await helper.at({ x: 300, y: 300 })
      await click({ x: 300, y: 300 })
    },
    theirs: async () => void (await apps.run('xdotool', 'mousemove', '400', '400', 'click', '--delay', '0', '1')),
  })
  row('computer: one click with its window looked up', ms(ours), `${times(ours, theirs)} xdotool`)
}
