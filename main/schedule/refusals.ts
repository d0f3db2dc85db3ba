import { formatClock } from '../../shared/basics/format'
import { translate } from '../../shared/texts/translate'

/** Why something is not planned, in the user's language: the user reads it on a card or in the editor, and the model too. */
export const refusals = {
  noName: () => error(translate('给它起个名字。')),
  noTask: () => error(translate('写上它要做什么（提示词）。')),
  tooLong: (length: number, most: number) =>
    error(translate('要做什么最多写 {0} 字，现在有 {1} 字。长的说明可以放进文件里，让它去读。', most, length)),
  nameTaken: (name: string) => error(translate('已经有一个叫「{0}」的定时任务。', name)),
  noSuchTask: () => error(translate('没有这个定时任务。')),
  noPrompt: () => error(translate('写上到时候要做的事（prompt）。')),
  noTime: () => error(translate('给出 cron 表达式或时间。')),
  passed: (now: number) => error(translate('这个时间已经过了：现在是 {0}。', formatClock(now))),
  neverMatches: (cron: string) => error(translate('「{0}」永远不会有匹配的时间。', cron)),
  notCron: (cron: string) =>
    error(
      translate(
        '看不懂 cron 表达式「{0}」：要五段（分 时 日 月 周），可以用 *、数字、范围（1-5）、步长（*/15）、列表（1,15,30），日还可以用 L（每月最后一天），不能用名称和 W/?。',
        cron,
      ),
    ),
  tooMany: (most: number) => error(translate('这个对话已经有 {0} 个定时（上限），先删掉一些。', most)),
  noLoop: () => error(translate('这个对话里没有自己定间隔的循环（用 /loop 开始）。')),
  /** It would be gone after the next start. */
  notKept: () => translate('没有设定：现在存不下来（磁盘满了，或者数据文件夹写不进去）。'),
}

const error = (text: string) => `Error: ${text}`
