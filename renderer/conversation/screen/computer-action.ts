/*
 * Turns a step on the user's computer into what its line shows: an icon, a verb and a detail.
 * computerAction settles on an action name, finds that name's entry in a table, and lets the
 * entry's detail function build the text from the arguments, the metadata and the typed text. The
 * names in the same table also make up the exported set of tool names, so a new entry is
 * recognised there without a second edit.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { ellipsize } from '../../../shared/basics/values'
import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { ComputerMeta } from '../../../shared/tools/tool-cards'
import { computerTierLabel } from '../../content/app-tiers'
import { type StepWords, stepVerb } from '../../content/steps/step-verb'
import { textArg } from '../../content/steps/tool-args'
import { joinFacts } from '../../content/texts/join-facts'
import {
  AppsIcon,
  ClickIcon,
  ComputerIcon,
  DragIcon,
  type Icon,
  KeyboardIcon,
  PointerIcon,
  ScrollIcon,
  ShowIcon,
  TypeIcon,
  WaitIcon,
  ZoomInIcon,
} from '../../kit/icons'

/** What a step was given and has found out so far. */
interface Facts {
  args: Record<string, unknown>
  meta: ComputerMeta | undefined
  text: string
}

/**
 * `doing` is left out of StepWords and added back as optional, because computerAction fills it
 * with `done` where an entry has none.
 */
interface ComputerAction extends Omit<StepWords, 'doing'> {
  icon: Icon
  /** While it runs, where that is another word. */
  doing?: string
  detail?(facts: Facts): string
}

const app = ({ meta }: Facts) => ellipsize(meta?.app ?? '', 24)
/**
 * Stays empty without an app name, so no sentence with empty brackets appears.
 */
const inApp = (facts: Facts) => app(facts) && translate('在「{0}」里', app(facts))
/**
 * The target wins over the app: with target "Save" in "Notes" the detail is 「Save」, and the app is
 * named only when no target is known.
 */
const where = (facts: Facts) =>
  facts.meta?.target ? translate('「{0}」', ellipsize(facts.meta.target, 36)) : inApp(facts)
const text = (facts: Facts) => facts.text

const directions: Record<string, string> = { up: '向上', left: '向左', right: '向右' }

/** How each action is shown, by its name, which is also that of the tool that does just this. */
const actions: Record<string, ComputerAction> = {
  request_access: {
    icon: AppsIcon,
    done: '使用应用',
    doing: '请求使用应用',
    wanted: '请求使用应用',
    // Granted apps win. An empty grant list joins to an empty string, so the line falls back to
    // the apps that were asked for.
    detail: ({ meta, args }) => ellipsize(grantedApps(meta) || askedApps(args), 80),
  },
  list_apps: { icon: AppsIcon, done: '查看可用的应用' },
  open_application: {
    icon: AppsIcon,
    done: '打开',
    doing: '正在打开',
    detail: ({ args, text }) => ellipsize(textArg(args, 'app') || text, 40),
  },
  screenshot: { icon: ShowIcon, done: '查看屏幕', doing: '正在查看屏幕' },
  zoom: { icon: ZoomInIcon, done: '放大查看' },
  cursor_position: { icon: PointerIcon, done: '查看鼠标位置' },
  left_click: { icon: ClickIcon, done: '点击', detail: where },
  double_click: { icon: ClickIcon, done: '双击', detail: where },
  triple_click: { icon: ClickIcon, done: '三击', detail: where },
  right_click: { icon: ClickIcon, done: '右键点击', detail: where },
  middle_click: { icon: ClickIcon, done: '中键点击', detail: where },
  left_mouse_down: { icon: ClickIcon, done: '按下鼠标', detail: where },
  left_mouse_up: { icon: ClickIcon, done: '松开鼠标', detail: where },
  mouse_move: { icon: PointerIcon, done: '移动鼠标' },
  left_click_drag: { icon: DragIcon, done: '拖动', detail: inApp },
  scroll: {
    icon: ScrollIcon,
    done: '滚动',
    detail(facts) {
      // Down has no entry in the table: "down", a missing direction and an unknown one all end at
      // the same fallback.
      const direction = lookUp(directions, facts.text || textArg(facts.args, 'scroll_direction')) ?? '向下'
      return joinFacts(translate(direction), app(facts))
    },
  },
  type: {
    icon: TypeIcon,
    done: '输入',
    // Whitespace runs are folded before the cut, so line breaks don't use up the 40 characters:
    // "a\n  b" reads 「a b」.
    detail: ({ text }) => text && translate('「{0}」', ellipsize(text.replace(/\s+/g, ' '), 40)),
  },
  key: { icon: KeyboardIcon, done: '按键', detail: text },
  hold_key: { icon: KeyboardIcon, done: '按住', detail: text },
  wait: {
    icon: WaitIcon,
    done: '等待',
    // Only a missing duration gives nothing; a duration of 0 still reads "0s".
    detail: ({ text, args }) => text || (args.duration === undefined ? '' : `${args.duration}s`),
  },
}

const anything: ComputerAction = { icon: ComputerIcon, done: '操作电脑' }

function grantedApps(meta: ComputerMeta | undefined): string {
  return (meta?.apps ?? []).map(({ name, tier }) => `${name} · ${computerTierLabel(tier)}`).join(translate('，'))
}

function askedApps({ apps }: Record<string, unknown>): string {
  return Array.isArray(apps) ? apps.join(translate('、')) : ''
}

export const computerTools = new Set(['computer', 'computer_apps', ...Object.keys(actions)])

/** What a step on the user's computer did, and where. */
export function computerAction(part: ToolPart, args: Record<string, unknown>, meta: ComputerMeta | undefined) {
  // These two tools cover several actions and name the one they do in an argument; for the others
  // the tool's own name is the action. An action in the metadata goes before both.
  const several = part.name === 'computer' || part.name === 'computer_apps'
  const name = meta?.action || (several ? textArg(args, 'action') : part.name)
  const action = lookUp(actions, name) ?? anything
  const facts = { args, meta, text: meta?.text || textArg(args, 'text') }
  // The entry is spread after the default `doing`, so its own word for a running step replaces
  // `done`. Entries without a detail function give undefined.
  return {
    Icon: action.icon,
    verb: stepVerb(part, { doing: action.done, ...action }),
    detail: action.detail?.(facts),
  }
}
