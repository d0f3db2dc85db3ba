/*
 * Puts a browser call into an icon, a verb and a short detail. browserAction finds the entry for
 * the action in a table, gathers the facts once, and lets the entry's own function choose which of
 * them to show. What the call has reported in its meta mostly goes before its arguments, which
 * serve until then.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { ellipsize } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { BrowserToolMeta } from '../../../shared/tools/tool-cards'
import { textArg } from '../../content/steps/tool-args'
import {
  BackIcon,
  ChooseIcon,
  ClickIcon,
  ForwardIcon,
  type Icon,
  KeyboardIcon,
  ScrollIcon,
  ShowIcon,
  TypeIcon,
  WaitIcon,
  WebIcon,
  YourTurnIcon,
} from '../../kit/icons'

/** What a step was given and has found out so far. */
interface Facts {
  args: Record<string, unknown>
  meta: BrowserToolMeta | undefined
  text: string
  host: string
}

interface BrowserAction {
  icon: Icon
  done: string
  /** While it runs, where that is another word. */
  doing?: string
  detail(facts: Facts): string
}

const quoted = (text: string, length = 40) => translate('「{0}」', ellipsize(text, length))
const host = (facts: Facts) => facts.host
/**
 * Returns the detail function for a given length. Empty text stays empty, where `quoted` alone
 * would give a pair of empty brackets.
 */
const typed = (length: number) => (facts: Facts) => facts.text && quoted(facts.text, length)

/**
 * The reported name of the target if there is one, otherwise the reference from the arguments: a
 * ref of 12 gives "#12".
 */
const pressed = ({ meta, args }: Facts) => (meta?.target ? quoted(meta.target) : `#${args.ref ?? ''}`)

const actions: Record<string, BrowserAction> = {
  open: { icon: WebIcon, done: '打开', doing: '正在打开', detail: ({ host, args }) => host || textArg(args, 'url') },
  click: { icon: ClickIcon, done: '点击', detail: pressed },
  drag: { icon: ClickIcon, done: '拖动', detail: pressed },
  type: { icon: TypeIcon, done: '输入', detail: typed(40) },
  select: { icon: ChooseIcon, done: '选择', detail: ({ text, args }) => quoted(text || textArg(args, 'value')) },
  press: { icon: KeyboardIcon, done: '按键', detail: ({ text, args }) => textArg(args, 'key') || text },
  scroll: { icon: ScrollIcon, done: '滚动页面', detail: () => '' },
  back: { icon: BackIcon, done: '后退', detail: host },
  forward: { icon: ForwardIcon, done: '前进', detail: host },
  screenshot: { icon: ShowIcon, done: '截图', detail: host },
  wait: { icon: WaitIcon, done: '等待', detail: typed(30) },
  ask_user: {
    icon: YourTurnIcon,
    done: '请你操作',
    doing: '等你操作',
    detail: ({ meta, args }) => meta?.ask || textArg(args, 'message'),
  },
}

/**
 * Stands in for every action name that the table does not have, including an empty one.
 */
const reading: BrowserAction = { icon: ShowIcon, done: '读取页面', doing: '正在读取页面', detail: host }

/** What a step in the browser did, and to what. */
export function browserAction(args: Record<string, unknown>, meta: BrowserToolMeta | undefined, running: boolean) {
  const action = meta?.action || textArg(args, 'action')
  // A click that also has a `to` is shown as a drag, so that entry can be reached without an
  // action of that name.
  const name = action === 'click' && args.to ? 'drag' : action
  const { icon, done, doing = done, detail } = lookUp(actions, name) ?? reading
  // Once there is a meta, its text alone counts. If a call was given "hello" but its meta has no
  // text, the result is empty and the argument is not shown.
  const text = meta ? (meta.text ?? '') : textArg(args, 'text')
  const facts = { args, meta, text, host: pageHost(meta?.url || textArg(args, 'url')) }
  return { Icon: icon, verb: translate(running ? doing : done), detail: detail(facts) }
}

/** "example.org:8080"; empty for what is no address. */
function pageHost(address: string): string {
  return URL.canParse(address) ? new URL(address).host.replace(/^www\./, '') : ''
}
