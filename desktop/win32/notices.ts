import { readFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { Notices } from '../api'
import { pictures } from '../system/pictures'
import { iconSize } from './calls/icons'
import { listener } from './listener'

type Notice = Parameters<Notices['show']>[0]

/** Windows does not tell of each notice how it ended, as when it shows none because the user wants quiet. */
const [nextAfter, overAfter] = [8000, 60_000]

/** Messages in the corner of the desktop. One comes after the other, as a click does not say which one it was for. */
export function createNotices(): Notices {
  let last: Promise<unknown> = Promise.resolve()
  let click: Notice['click']
  let over: NodeJS.Timeout | undefined
  listener().on('noticeClicked', () => click?.())

  async function show(notice: Notice): Promise<boolean> {
    const { title, body, icon, silent = false } = notice
    const picture = icon ? await iconFrom(icon).catch(() => null) : null
    click = notice.click
    clearTimeout(over)
    over = setTimeout(() => void listener().call('endNotice'), overAfter).unref()
    return listener().call('notify', { title, text: body, silent }, picture)
  }

  return {
    show(notice) {
      const shown = last.then(() => show(notice))
      last = shown.then(
        async there => {
          if (there) await Promise.race([listener().next('noticeGone'), wait(nextAfter, null, { ref: false })])
        },
        () => {},
      )
      return shown
    },
  }
}

async function iconFrom(path: string) {
  const size = iconSize('usual')
  const { width, height, bgra } = await (await pictures.decode(await readFile(path))).resize({
    width: size,
    height: size,
  })
  return width > 0 ? { width, height, bgra } : null
}
