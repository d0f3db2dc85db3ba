import { afterAll, beforeAll, vi } from 'vitest'
import { type Desktop, startDesktop } from '../../desktop/headless.fixture'
import type { ApprovalRequest } from '../../shared/tools/tool'
import { type PracticeWeb, startWeb } from '../../tests/services/web'
import { AttachmentStore } from '../shell'
import { BrowserTabs } from './tabs/tabs'
import type { BrowserToolContext, SeenPage } from './tool/browser-call'
import { runBrowserTool } from './tool/run-browser-tool'

/** The tool with real tabs and the practice sites, for all tests of a file. */
export function browserForTests() {
  let desktop: Desktop
  let web: PracticeWeb
  let tabs: BrowserTabs
  let attachments: AttachmentStore
  beforeAll(async () => {
    ;[desktop, web] = await Promise.all([startDesktop(), startWeb()])
    tabs = new BrowserTabs(desktop.platform.hidden, { changed() {}, reveal() {} })
    attachments = new AttachmentStore(desktop.root)
  })
  afterAll(async () => {
    web.stop()
    await desktop.stop()
  })

  let count = 0
  /** A conversation with a tab of its own, which shows an address, a path of the practice sites or the given HTML. */
  return async function visit(content: string) {
    const convId = `conversation${++count}`
    tabs.startWork(convId) // else it would be closed for those of the tests beside this one
    const tab = await tabs.open(convId)
    const approve = vi.fn(async (_request: ApprovalRequest) => true)
    const { signal } = new AbortController()
    const context = {
      tabs,
      convId,
      attachments,
      signal,
      card: { approve, show() {} },
      assertOpen: async () => {},
      mode: 'auto' as const,
      vision: false,
      full: false,
      forFiles: 'Use read_file.',
    }
    const seen: SeenPage = { before: undefined, last: undefined }
    /** One call, a step by itself. */
    const act = (action: string, args: object = {}, more: Partial<BrowserToolContext> = {}) => {
      seen.before = seen.last
      return runBrowserTool({ action, ...args }, { ...context, first: false, seen, ...more })
    }
    const isPlace = /^(\/|http:)/.test(content)
    await tab.page.load(new URL(isPlace ? content : '/article', web.address).href)
    if (!isPlace) await tab.page.run(`document.write(${JSON.stringify(`<!doctype html>${content}`)}); document.close()`)
    const { text } = await act('snapshot')
    /** The user has pressed something in the page. */
    const press = () => (tab.page as unknown as { emit(name: 'pressed'): void }).emit('pressed')
    return { tabs, tab, web, attachments, act, press, approve, outline: text.split('\n\n')[2] }
  }
}
