/*
 * Decides whether a turn gets the computer tools, and carries the user's resume, stop and check
 * requests to the one `Computer` of the program. That object is made by `open`, on the first
 * wanted turn or check; until then resume, stop and the watcher's `quiet` find nothing to act on
 * and do nothing. Answers to questions are the exception: they are kept from the start, in a store
 * that the `Computer` is later given.
 */
import { facts } from '../../desktop'
import { anyOf, anyWord } from '../../shared/basics/any-of'
import { computerRequests } from '../../shared/channels/computer'
import { translate } from '../../shared/texts/translate'
import type { ToolResult } from '../../shared/tools/tool'
import { isComputerTool } from '../../shared/tools/tool-facts'
import { failedCall } from '../../shared/tools/tool-failure'
import type { RequestWatcher, ToolFamily, Turn } from '../chat'
import { answerRequests, type Program } from '../shell'
import type { Computer } from './computer'
import { OpenQuestions } from './control/open-questions'
import { helperPath } from './helper/install'

/** The user speaks of their computer, its programs or its screen. */
const computerIntentPattern = anyOf(
  /电脑上|桌面上|屏幕|(操作|控制|用|动)(一下)?(我的)?电脑/,
  /(打开|启动|切换到|关掉|关闭)(一下)?(我的)?.{0,10}(软件|应用|程序|窗口|app)/,
  /帮我[在用去].{0,12}(软件|应用|程序|窗口|客户端)里/,
  /记事本|计算器|画图|资源管理器|文件夹窗口|微信|钉钉|飞书|网易云|剪映|控制面板|任务栏|开始菜单|系统设置|photoshop/,
  /\b(qq|wps|excel|word|powerpoint|outlook|notepad|calculator|explorer|computer|desktop|screen)\b/,
  /\b(open|use|click in) (the )?(app|application|program|window)\b/,
  anyWord('screens, window, app, program, dark mode, 桌面, 窗口, 软件, 程序, 打开'),
)

/** The model at the user's screen, mouse and keyboard. All but this file is read when it is first needed. */
export function setup(program: Program, system = facts): { tools: ToolFamily; watcher: RequestWatcher } {
  const { platform, appDir } = program
  let computer: Computer | undefined
  // Made before the `Computer`, because `asked` may be called while there is none yet. Both must
  // hold this same object, or answers would be lost.
  const questions = new OpenQuestions()
  const open = async () => {
    const { Computer } = await import('./computer')
    // Assigned after the await, with `??=`: of two callers that wait for the import together, the
    // second finds the first one's object. Two of them would each keep their own sessions.
    return (computer ??= new Computer(program, system, questions))
  }
  const available = platform.caps.screenPictures && helperPath(appDir, system) !== null

  // The first two lines are conditions that must all hold; after them one sign of interest is
  // enough. A question about the screen thus gets no tools while the setting is off. Earlier use
  // or a standing grant keeps the tools in a follow-up such as "go on", which matches no pattern.
  function isWanted({ request, settings, question, needs, mayChange, convId }: Turn): boolean {
    if (!mayChange || !request.convId || !request.power?.computer || !request.vision) return false
    if (!settings.computer.enabled || !available) return false
    if (computerIntentPattern.test(question) || needs.has('computer')) return true
    return !!request.computerUsed || !!computer?.hasComputerGrants(convId)
  }

  answerRequests(platform.channels, computerRequests, {
    computerResume(_, convId) {
      computer?.control.resumeComputerUse(convId)
      return true
    },
    computerStop(_, convId) {
      computer?.control.stopComputerUse(convId)
      return true
    },
    async computerCheck() {
      if (!available) return { ok: false, error: translate('这台电脑上还不能用') }
      return (await import('./check')).checkComputerUse(await open())
    },
  })

  return {
    tools: {
      owns: isComputerTool,
      neededFor: ['computer'],
      // `isWanted` comes first, so that an unwanted turn loads nothing.
      offer: async turn => (isWanted(turn) ? (await import('./tools/offer')).offerComputer(await open(), turn) : null),
      ...(!available && { refuse: notHere }),
    },
    watcher: {
      quiet: convId => computer?.control.endComputerUse(convId),
      asked: (convId, answer) => questions.add(convId, answer),
    },
  }
}

function notHere(): ToolResult {
  const text = 'Error: using the computer is not available on this platform yet.'
  return failedCall(text, translate('这台电脑上还不能用'))
}
