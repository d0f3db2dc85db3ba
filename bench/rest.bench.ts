import { createServer } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { Bus } from '../desktop/linux/bus'
import { TestSession } from '../desktop/linux/session.fixture'
import { processesOf } from '../tests/program/processes'
import { type RunningProgram, startProgram } from '../tests/program/program'
import { answerEnded, say } from '../tests/program/user'
import { serveLocally } from '../tests/services/local-server'
import { type ModelService, startModelService } from '../tests/services/model'
import { call } from '../tests/services/script'
import { cpuTime, row } from './measure'

/** As a page with moving advertisements, which also goes on asking its server. */
const moving = `<title>Moving</title><style>div { width: 300px; height: 300px; background: teal; animation: turn 2s linear infinite }
  @keyframes turn { to { rotate: 1turn } }</style><div></div><p></p><script>
  const count = () => { document.querySelector('p').textContent = performance.now(); requestAnimationFrame(count) }
  count()
  setInterval(() => fetch('/news'), 500)
</script>`

/** So long a page goes on when its errand is over and nobody sees it, and a little more. */
const restsAfter = 5.25 * 60_000
const minute = 60_000

interface Place {
  name: string
  goal: string
  /** The browser panel is open, with a page that moves. */
  browses?: true
  /** Sends the window there. */
  leave(program: RunningProgram, session: TestSession): Promise<unknown>
}

const places: Place[] = [
  { name: 'in the tray', goal: '1.1 s', leave: closeWindow },
  { name: 'in the tray, browser panel open', goal: '2.8 s', browses: true, leave: closeWindow },
  { name: 'minimised, browser panel open', goal: '0.45 s', browses: true, leave: minimise },
  { name: 'duck asleep, another program in front', goal: '0.8 s', leave: lookElsewhere },
]

/** What Tavrin takes, with all its processes, while nobody looks. All four at once, as each waits for long. */
export async function main(): Promise<void> {
  const service = await startModelService()
  const taken = await Promise.all(places.map(place => measure(place, service)))
  for (const [index, { name, goal }] of places.entries()) {
    const { seconds, requests } = taken[index] ?? {}
    const asked = requests === undefined ? '' : `${requests} requests of the page`
    row(`A minute ${name}`, `${seconds?.toFixed(2)} s of a core`, asked, goal)
  }
  service.stop()
}

async function measure({ browses, leave }: Place, service: ModelService) {
  let requests = 0
  const site = createServer((_, answer) => {
    requests++
    answer.writeHead(200, { 'Content-Type': 'text/html' }).end(moving)
  })
  const { origin: url, stop: stopSite } = await serveLocally(site)
  const session = new TestSession()
  await Promise.all([session.startBus(), session.startDisplay()])
  await session.startWindowManager()
  const panel = await Bus.open(session.env.DBUS_SESSION_BUS_ADDRESS)
  await panel?.connection.requestName('org.kde.StatusNotifierWatcher', 0)
  const program = await startProgram({
    settings: { ...service.settings, onboarded: true, introSeen: true },
    env: { ...session.env, TAVRIN_HEADLESS: '' },
  })
  try {
    const open = browses ? `Open ${url} ${call('browser', { action: 'open', url })} #then ` : ''
    await say(program.page, `${open}#say Done.`)
    await program.page
      .locator('.thread')
      .getByText('Done.', { exact: true })
      .waitFor({ timeout: 5 * minute })
    await answerEnded(program.page)
    await leave(program, session)
    await program.page.context().browser()?.close() // while it is connected, a minimised window counts as seen
    await wait(browses ? restsAfter : minute / 2)
    const before = { time: timeOf(program.root), requests }
    await wait(minute)
    const seconds = (timeOf(program.root) - before.time) / 1000
    return { seconds, ...(browses && { requests: requests - before.requests }) }
  } finally {
    await program.stop()
    panel?.close()
    await session.close()
    stopSite()
  }
}

/** In ms, of all processes that a program on this data root has started. */
function timeOf(root: string): number {
  return processesOf(root).reduce((sum, command) => sum + cpuTime(Number.parseInt(command, 10)), 0)
}

function closeWindow({ page }: RunningProgram): Promise<unknown> {
  return page.evaluate('window.close()')
}

async function minimise(_: RunningProgram, session: TestSession): Promise<void> {
  session.start('xdotool', ['search', '--onlyvisible', '--name', 'Tavrin', 'windowminimize'])
}

async function lookElsewhere({ page }: RunningProgram, session: TestSession): Promise<void> {
  await page.evaluate('__tavrinPet.start("sleep")')
  session.start('xterm')
}
