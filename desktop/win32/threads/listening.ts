import { forgetIcon, makeIcon, type Pixels } from '../calls/icons'
import type { Handle } from '../calls/library'
import {
  giveKeyBack,
  type Hear,
  messageNamed,
  quitToo,
  said,
  settingNamed,
  takeKey,
  unseenWindow,
  workMessages,
} from '../calls/messages'
import { chooseFromMenu, iconEvents, type MenuLine, TaskbarIcon } from '../calls/taskbar'
import { answerSoFar, tell, tellStarted } from './answering'

/** What the thread tells by itself. */
export interface Heard {
  iconClicked: void
  menuWanted: void
  noticeClicked: void
  noticeGone: void
  keyPressed: void
  /** A display, the taskbar, or whether the desktop is dark. */
  desktopChanged: void
  /** The user logs off, or the computer shuts down. Windows waits for a few seconds. */
  sessionEnds: void
}

const escapeKey = 27
const taskbarStarted = messageNamed('TaskbarCreated')
let shown: { icon: Handle; tip: string } | null = null
/** A notice needs an icon to come from. This one goes with it. */
let noticeIcon: Handle = 0

const hear: Hear = ({ message, wide, long }) => {
  if (message === said.asked) answerSoFar(jobs)
  else if (message === said.icon) hearIcon(long & 0xffff)
  else if (message === said.hotKey) tellOf('keyPressed')
  else if (message === said.displayChanged) tellOf('desktopChanged')
  else if (message === taskbarStarted && shown) icon.put(shown.icon, shown.tip)
  else if (message === said.settingChanged) {
    const name = settingNamed(long)
    // The work area changes without a name.
    if (name === '' || name === 'ImmersiveColorSet') tellOf('desktopChanged')
  } else if (message === said.ends && wide) {
    tellOf('sessionEnds')
    workMessages() // Windows ends the program when this call has been answered
    quitToo()
    return 0
  }
  return undefined
}
const tellOf = (event: keyof Heard) => tell(event)

function hearIcon(event: number): void {
  if (event === iconEvents.click) tellOf('iconClicked')
  else if (event === iconEvents.menu) tellOf('menuWanted')
  else if (event === iconEvents.noticeClick) tellOf('noticeClicked')
  if (event === iconEvents.noticeGone || event === iconEvents.noticeLate || event === iconEvents.noticeClick) {
    jobs.endNotice()
    tellOf('noticeGone')
  }
}

const jobs = {
  showIcon(pixels: Pixels, tip: string): boolean {
    shown = { icon: makeIcon(pixels), tip }
    return icon.put(shown.icon, tip)
  },
  renameIcon(tip: string): void {
    if (!shown) return
    shown.tip = tip
    icon.rename(tip)
  },
  hideIcon(): void {
    icon.remove()
    if (shown) forgetIcon(shown.icon)
    shown = null
  },
  notify(notice: { title: string; text: string; silent: boolean }, pixels: Pixels | null): boolean {
    if (noticeIcon) forgetIcon(noticeIcon)
    noticeIcon = pixels ? makeIcon(pixels) : 0
    if (!shown) icon.put(noticeIcon, notice.title)
    return icon.notify({ ...notice, icon: noticeIcon })
  },
  endNotice(): void {
    if (!shown) icon.remove()
  },
  chooseFromMenu: (lines: MenuLine[]): number => chooseFromMenu(window, lines),
  takeEscape: (): boolean => takeKey(window, escapeKey),
  giveEscapeBack: (): void => void giveKeyBack(window, escapeKey),
}
export type ListeningJobs = typeof jobs

const window = unseenWindow('Tavrin', hear)
const icon = new TaskbarIcon(window, said.icon)
tellStarted(window)
workMessages()
