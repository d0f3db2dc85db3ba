/*
 * Creates the browser tabs and joins them to the program. State changes and requests to reveal a
 * tab go out to the main window's page, while requests that come in over the channels are passed
 * on to the tab of the conversation they name. Deleting a conversation closes its tab, and closing
 * the main window closes them all.
 */
import { browserNews, browserRequests } from '../../shared/channels/browser'
import type { Tell } from '../../shared/channels/row'
import { answerRequests, dataUrlOf, type Program, tellPage } from '../shell'
import type { Nearby } from '../web'
import { BrowserTabs } from './tabs/tabs'

export function setup(program: Program, nearby: Nearby): BrowserTabs {
  const { hidden, channels } = program.platform
  const tell = <Payload>(news: Tell<Payload>, payload: Payload) => {
    // Looked up anew for each piece of news; while there is no window, the news is dropped.
    const window = program.mainWindow()
    if (window) tellPage(window.page, news, payload)
  }
  const tabs = new BrowserTabs(hidden, {
    changed: state => tell(browserNews.onBrowserState, state),
    reveal: convId => tell(browserNews.onBrowserReveal, convId),
  })
  answerRequests(channels, browserRequests, {
    async browserPlace(viewer, convId, rect) {
      await tabs.place(convId && rect ? { convId, viewer, size: rect } : null)
      return true
    },
    browserGet: (_, convId) => tabs.stateOf(convId) ?? null,
    async browserShot(_, convId) {
      // Looks before it opens, as opening alone would create a tab just for a picture. The open
      // then resumes a paused page and counts as a use.
      const tab = tabs.find(convId) && (await tabs.open(convId))
      const png = await (await tab?.capture())?.png()
      return png ? dataUrlOf('image/png', png) : null
    },
    async browserGo(_, convId, what) {
      const tab = await tabs.open(convId)
      nearby.hear(convId, what)
      tab.go(what)
      return true
    },
    async browserHold(_, convId, held) {
      if (held) (await tabs.open(convId)).hold()
      else tabs.find(convId)?.handBack()
      return true
    },
    async browserAnswer(_, convId, answer, enough) {
      tabs.find(convId)?.questions.answer(answer, enough)
      return true
    },
    async browserClear() {
      await tabs.clearData()
      return true
    },
  })
  program.conversations.onDelete(convId => void tabs.closeOf(convId))
  program.onMainWindowClosed(() => tabs.closeAll())
  return tabs
}
