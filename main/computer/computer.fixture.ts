/*
 * Builds a made-up desktop for tests: a practice helper answers the commands of the computer-use
 * code, while the chat engine plays a script of model calls against it. startDesk() joins the two
 * and returns the means to send steps, read what the model was told and act as the user. The
 * windows and the table of answers stay live, so a test can change the desktop even while a step
 * runs.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { facts, type HelperWindow } from '../../desktop'
import type { FakePlatform, FakeWindow } from '../../desktop/fake'
import type { ChatRequest } from '../../shared/chat/chat'
import type { ChatEvent } from '../../shared/chat/turn-events'
import type { AppGrant, AppTier } from '../../shared/settings/settings'
import type { OverlayState } from '../../shared/tools/computer'
import type { ApprovalDecision, ApprovalExtra, ToolResult } from '../../shared/tools/tool'
import type { ToolRun } from '../chat'
import { familyOf, startChat } from '../chat/engine.fixture'
import { type PracticeAnswer, startPracticeHelper } from './helper/helper.fixture'
import { setup } from './setup'

/**
 * Shared by all windows made in this module, so each gets a handle of its own, from 1 up.
 */
let handles = 0

/** A window of 200 by 200 of the program `<name>.exe`. */
export function windowOf(name: string, x = 0, more: Partial<HelperWindow> = {}): HelperWindow {
  const program = { pid: -1, exe: `C:\\Program Files\\${name}.exe`, cls: '', desc: name, title: `A ${name} file` }
  // What the test passes comes last and so replaces any field, such as the pid when the window is
  // to be our own.
  return { hwnd: ++handles, ...program, x, y: 0, w: 200, h: 200, min: false, ghost: false, admin: 0, ...more }
}

/** One call in the practice model's script. */
export const act = (action: string, args: object = {}) => `#call computer ${JSON.stringify({ action, ...args })}`
export const look = act('screenshot')
export const click = (x: number, more = {}) => act('left_click', { coordinate: [x, 50], ...more })

/** A call that asks before it writes a file. */
export const write = '#call write {}'

/**
 * Nothing is written: the call waits for the decision and returns it as ok, which is all that a
 * test of questions needs.
 */
async function writeFile(call: ToolRun): Promise<ToolResult> {
  const ok = await call.approve({ risk: 'write', title: 'Write' })
  return { ok, text: 'Written', meta: { kind: 'other' } }
}
const files = familyOf({ write: writeFile }, { tools: [] })

/** The chat engine with computer use on a made-up Windows desktop, whose screenshots have the pixels of its screen. */
export async function startDesk(wins: HelperWindow[], allowed: Record<string, AppTier> = {}) {
  let pointer = { x: 0, y: 0 }
  /** Tests may change them at any time. The top-most window is in front. */
  const answers: Record<string, (...words: string[]) => ReturnType<PracticeAnswer>> = {
    wins: () => ({ wins }),
    fore: () => ({ win: wins[0] }),
    // Only x is compared, and it arrives as text. The first match wins, as the top-most window: a
    // window at x 0 takes 0 to 199, and 200 is already outside it.
    at: x => ({ win: wins.find(win => !win.min && Number(x) >= win.x && Number(x) < win.x + win.w) }),
    cursor: () => pointer,
    // The assignment stores the new place and is also the reply, so a later "cursor" tells where
    // the last move went.
    move: (x, y) => (pointer = { x: Number(x), y: Number(y) }),
    focus: () => ({ front: 1 }),
  }
  // The table is read at each command, so an answer that a test replaces or deletes counts from
  // the next command on. A command without an entry gets an empty object.
  const helper = await startPracticeHelper((command, words) => (answers[command] ?? (() => ({})))(...words))
  const { appDir } = helper
  mkdirSync(join(appDir, 'bridges'))
  writeFileSync(join(appDir, 'bridges/overlay.js'), '')
  // { Notes: 'full' } becomes a grant with the key "notes.exe", in line with the exe that
  // windowOf('Notes') makes.
  const apps = Object.entries(allowed).map(
    ([name, tier]): AppGrant => ({ key: `${name.toLowerCase()}.exe`, name, tier }),
  )
  const chat = await startChat({
    dataDir: join(appDir, 'root/data'),
    settings: { computer: { enabled: true, apps } },
    setUp(program) {
      Object.assign(program, { appDir, mainWindow: () => chat.page.window, onMainWindowClosed() {} })
      // The platform is forced to win32, so the tests take the Windows paths on whichever system
      // they run.
      const { tools, watcher } = setup(program, { ...facts, platform: 'win32', appData: appDir })
      return { families: [tools, files], watchers: [watcher] }
    },
  })
  const platform = chat.program.platform as FakePlatform
  const bounds = { x: 0, y: 0, width: 1280, height: 720 }
  platform.screen.all = [{ id: '1', bounds, workArea: bounds, scale: 1 }]
  const window = chat.page.window as FakeWindow
  onTestFinished(() => platform.app.quit())
  const overlay = () => platform.windows.all().find(({ page }) => page.kind === 'overlay')
  const power = { mode: 'full', window: 1e6, foldAt: 1e6, steps: 40, workSteps: 40, budget: 0, computer: true } as const

  /** Each of the steps is a round of the model. */
  const send = (steps: string[], request?: Partial<ChatRequest>) =>
    chat.send(`${steps.join(' #then ')} #then #say Done.`, { vision: true, power, computerUsed: true, ...request })
  /** What the model was told of its calls. */
  async function results(requestId: string): Promise<string[]> {
    await chat.until(requestId)
    // This is the last request to the model service, whichever conversation sent it. Its tool
    // messages, in order, hold the results.
    const messages = chat.service.requests.at(-1)?.body.messages ?? []
    return messages.flatMap(message => (message.role === 'tool' ? String(message.content) : []))
  }
  const answered = new Set<string>()
  return {
    ...{ chat, platform, window, answers, helper, overlay, send, results },
    run: async (...steps: string[]) => results(await send(steps)),
    /** What was done with buttons, wheel and keys. */
    input: () => helper.heard.filter(line => /^(button|scroll|type|key) /.test(line)),
    // Every helper instance started so far reports the user's input.
    touchMouse: () => helper.instances.map(instance => instance.write('{"ev":"user"}\n')),
    phase: () => (overlay()?.page.heardOn('overlay:state').at(-1)?.[0] as OverlayState | undefined)?.phase,
    /** The next question of a request, and the way to answer it. */
    async question(requestId: string) {
      // Questions that were already handed out are skipped, so a second call for the same request
      // waits for its next question. The key joins request and seq, since several requests may be
      // waiting at once.
      const events = await chat.until(
        requestId,
        event => event.type === 'tool_wait' && !answered.has(requestId + event.seq),
      )
      const { id, seq, approval } = events.at(-1) as ChatEvent & { type: 'tool_wait' }
      answered.add(requestId + seq)
      const answer = (decision: ApprovalDecision, extra?: ApprovalExtra) =>
        chat.page.invoke('tool:approve', requestId, id, decision, extra)
      return { approval, answer }
    },
  }
}
