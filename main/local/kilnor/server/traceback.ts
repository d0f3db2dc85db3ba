/*
 * Finds the last Python traceback in printed output and turns it into a sentence for the user.
 * Output is cut into lines after the last opening, which are then parsed into type, message and
 * further lines, and the wording is chosen from these. A caller can first ask whether the closing
 * dashes have come, since output may arrive in pieces.
 */
import { translate } from '../../../../shared/texts/translate'

/** When a load fails, the server closes the connection and tells why only in its output. */

export interface Traceback {
  type: string
  message: string
  /** The lines after the message. */
  more: string[]
}

const opening = 'Traceback (most recent call last):'
const closing = /^\s*-{20,}\s*$/

function linesOfLast(output: string): string[] {
  const start = output.lastIndexOf(opening)
  return start < 0 ? [] : output.slice(start).split(/\r?\n/).slice(1)
}

export function isTracebackWhole(output: string): boolean {
  return linesOfLast(output).some(line => closing.test(line))
}

export function parsePythonTraceback(output: string): Traceback | null {
  const lines = linesOfLast(output).map(line => line.trimEnd())
  // Where nothing unindented follows, this is -1, the lookup below falls back to an empty string,
  // and the answer is null.
  const at = lines.findIndex(line => /^\S/.test(line)) // the frames before it are indented
  const [, type, message = ''] = /^([A-Za-z_][\w.]*)(?::(.*))?$/.exec(lines[at] ?? '') ?? []
  if (!type) return null
  const rest = lines.slice(at + 1)
  const end = rest.findIndex(line => closing.test(line))
  const more = end < 0 ? rest : rest.slice(0, end)
  // Trailing blank lines are cut; if all are blank, the index is -1 and the list becomes empty.
  return { type, message: message.trim(), more: more.slice(0, more.findLastIndex(Boolean) + 1) }
}

export function describeEngineLoadError({ type, message, more }: Traceback): string {
  if (/vision encoder/i.test(message)) {
    // The prefix may be nested, so repeats go too: "The vision encoder failed to start: the vision
    // encoder did not start: X" leaves "X".
    const cause = message.replace(/^(the vision encoder (failed to|did not) start:?\s*)+/i, '')
    return translate('Kilnor 的看图组件没能启动：{0}', cause || translate('它一启动就退出了，没说原因'))
  }
  if (message.includes('Windows blocked')) {
    return translate(
      'Windows 拦住了 Kilnor 的程序：「智能应用控制」不让没有签名的程序运行。在 Windows 安全中心 → 应用和浏览器控制 → 智能应用控制 里关掉它，再试一次。',
    )
  }
  const seconds = /did not report READY within (\d+)/.exec(message)?.[1]
  if (seconds) {
    // 600 seconds become 10 minutes; 20 would round to 0, so 1 is the least.
    return translate(
      'Kilnor 的引擎 {0} 分钟还没准备好，停下了。第一次加载、内存紧或硬盘慢时会这样，再试一次；常常这样的话换一个小一点的大小。',
      Math.max(1, Math.round(Number(seconds) / 60)),
    )
  }
  if (message.includes('engine exited before it was ready')) {
    const reason = more.map(line => line.trim()).findLast(line => line && !/^the engine log's last lines:?$/.test(line))
    return reason
      ? translate('Kilnor 的引擎没准备好就退出了：{0}', reason.slice(0, 300))
      : translate('Kilnor 的引擎没准备好就退出了，没说原因')
  }
  return translate('Kilnor 没能加载模型：{0}', (message || type).slice(0, 300))
}
