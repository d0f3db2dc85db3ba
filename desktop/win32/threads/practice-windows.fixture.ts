/** Windows like the browser's: one with a title bar, and in it the part that shows the page. */
import { type Handle, user } from '../calls/library'
import { kindOfWindow, said, unseenWindow, workMessages } from '../calls/messages'
import { display, partOf, place } from '../calls/windows'
import { answerSoFar, tellStarted } from './answering'

const CreateWindowExW = user<(...values: (number | string | null)[]) => Handle>(
  'intptr CreateWindowExW(uint32 more, str16 kind, str16 title, uint32 style, int x, int y, int width, int height, intptr parent, intptr menu, intptr instance, void *value)',
)
const DestroyWindow = user<(window: Handle) => boolean>('bool DestroyWindow(intptr window)')
const [usual, child, visible] = [0xcf0000, 0x40000000, 0x10000000]
const [browser, page] = ['Chrome_WidgetWin_1', 'Chrome_RenderWidgetHostHWND']
const sized = 5
const titleBar = 30

const opened: Handle[] = []
const jobs = {
  open(title: string): Handle {
    // The style leaves out `visible`, so the window appears only when display() is called, with
    // its page already inside.
    const window = CreateWindowExW(0, browser, title, usual, 300, 200, 600, 400, 0, 0, 0, null)
    CreateWindowExW(0, page, '', child | visible, 0, titleBar, 10, 10, window, 0, 0, null)
    display(window, 'show')
    opened.push(window)
    return window
  },
}
export type PracticeJobs = typeof jobs

// Both kinds must be known before a window of them can be made. Jobs run only once workMessages()
// has begun, so registering here is early enough.
kindOfWindow(browser, ({ window, message, long }) => {
  if (message === sized) {
    // The low 16 bits hold the width and the next 16 the height. For 600 by 400 inside the frame,
    // the page gets 600 by 370 below the title bar.
    place(partOf(window, page), { x: 0, y: titleBar, width: long & 0xffff, height: (long >> 16) - titleBar })
  }
  return undefined
})
kindOfWindow(page, () => undefined)
const opener = unseenWindow('Practice', ({ message }) => {
  if (message === said.asked) answerSoFar(jobs)
  // Windows lets a window be destroyed only by the thread that made it, so this can't be done from
  // outside.
  if (message === said.closeAll) opened.forEach(DestroyWindow)
  return undefined
})
// The handle must go out first, since workMessages() then keeps the thread.
tellStarted(opener)
workMessages()
