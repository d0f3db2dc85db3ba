/*
 * Turns a conversation into groups of items, draws them in a scrolling column and keeps that
 * column in the right place. Messages and folds pass through threadItems and groupItems; the last
 * groups are mounted first, the earlier ones frame by frame. What changes often goes round the
 * memoised items: busy travels through a context, and the view is one lasting object that reads
 * the newest messages from a ref. The effects and the buttons share one ThreadScroll, which
 * useThreadScroll creates before its other effects use it.
 */
import {
  createContext,
  memo,
  type RefObject,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { activeVariant, type Conversation, type Message } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { AgentsNoticeChip } from '../agents'
import { isFresh } from '../content/texts/clock'
import { Guard } from '../kit/Guard'
import { animateUnlessReduced, easeOutQuick } from '../kit/motion/motion'
import { useStore } from '../state'
import { AssistantMessage } from './answer/AssistantMessage'
import { SpokenAnswer } from './answer/SpokenAnswer'
import { CitationCard } from './citations/CitationCard'
import { guessHeight, MessageSlot, type ThreadView, ThreadViewContext } from './MessageSlot'
import { ThreadNavigator } from './navigator/ThreadNavigator'
import { pairTurns } from './navigator/turns'
import { userMessageNodes } from './navigator/use-reading-place'
import { QuestionButton, useHiddenQuestion } from './QuestionButton'
import { ScrollDownButton } from './ScrollDownButton'
import { UserMessage } from './sent/UserMessage'
import { MessageFoldMarker, SummaryMarker } from './summaries/SummaryMarkers'
import { foldOver, groupItems, isSameItem, type MessageItem, type ThreadItem, threadItems } from './thread-items'
import { ThreadScroll } from './thread-scroll'
import './Thread.css'

/** Something is being written in the thread. */
const BusyContext = createContext(false)

/** The scrolling column of one conversation. */
export function Thread({ conv }: { conv: Conversation }) {
  const scroller = useRef<HTMLDivElement>(null)
  const column = useRef<HTMLDivElement>(null)
  const view = useThreadView(conv)
  const [openFolds, setOpenFolds] = useState<ReadonlySet<string>>(new Set())
  // Kept in state so that it is the same function for every render; a new one each time would
  // defeat the memo of ItemGroup. The updater form spares it from needing the current openFolds.
  const [toggleFold] = useState(() => (id: string) => setOpenFolds(open => toggled(open, id)))
  const sought = useStore(({ focusAgent }) => focusAgent?.msgId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each agent that the user looks for
  useEffect(() => {
    // A message inside a closed fold is not drawn, so its fold has to open before useThreadScroll
    // can find the step. This only adds to the open folds: one that is open already stays open.
    const fold = sought && foldOver(conv, sought)
    if (fold) setOpenFolds(open => new Set(open).add(fold.id))
  }, [sought])
  const groups = useThreadGroups(conv, openFolds)
  // Groups with an index below this are skipped. Their keys use the full index, so mounting
  // earlier groups does not remount the later ones.
  const missing = useMissing(conv.id, groups.length)
  const { nearEnd, follow, seek, jumpTo } = useThreadScroll(conv, missing, scroller, column)
  const question = useHiddenQuestion(conv, scroller)
  // Fold markers and the summary fall away here, since flatMap drops the empty arrays; what
  // remains are the messages that the groups show.
  const turns = useMemo(
    () => pairTurns(groups.flat().flatMap(item => (item.kind === 'msg' ? item.message : []))),
    [groups],
  )
  const busy = useStore(({ streaming }) => conv.id in streaming)
  return (
    <div className="thread-wrap">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus */}
      <section ref={scroller} className="thread" tabIndex={0} aria-label={conv.title}>
        <div ref={column} className="thread-inner">
          <ThreadViewContext value={view}>
            <BusyContext value={busy}>
              {groups.map(
                (items, i) =>
                  i >= missing && (
                    <ItemGroup key={`${conv.id} ${i}`} items={items} convId={conv.id} toggleFold={toggleFold} />
                  ),
              )}
            </BusyContext>
          </ThreadViewContext>
        </div>
      </section>
      {turns.length > 1 && missing === 0 && (
        <ThreadNavigator key={conv.id} turns={turns} scrollRef={scroller} innerRef={column} onJump={jumpTo} />
      )}
      <ScrollDownButton show={!nearEnd && !question} live={busy} onClick={follow} />
      {question && <QuestionButton onClick={() => seek(question)} />}
      <CitationCard />
      <SpokenAnswer conv={conv} />
    </div>
  )
}

interface ItemGroupProps {
  items: ThreadItem[]
  convId: string
  toggleFold(id: string): void
}

/**
 * The memo skips a group only when it receives the very same items array, which is why
 * useThreadGroups passes the previous groups on to groupItems.
 */
const ItemGroup = memo(function ItemGroup({ items, convId, toggleFold }: ItemGroupProps) {
  return items.map(item => {
    if (item.kind === 'msg') return <ThreadMessage key={item.message.id} item={item} />
    if (item.kind === 'summary') return <SummaryMarker key="summary" convId={convId} summary={item.summary} />
    const { fold, open } = item
    return (
      <MessageFoldMarker key={fold.id} convId={convId} fold={fold} open={open} onToggle={() => toggleFold(fold.id)} />
    )
  })
})

/**
 * Compares by the content of the item, so that a new item object with nothing new in it does not
 * draw the message again.
 */
const ThreadMessage = memo(
  function ThreadMessage({ item }: { item: MessageItem }) {
    return (
      <MessageSlot message={item.message} last={item.last}>
        <Guard note={translate('这条消息显示不出来')}>
          <DrawnMessage item={item} />
        </Guard>
      </MessageSlot>
    )
  },
  (one, other) => isSameItem(one.item, other.item),
)

function DrawnMessage({ item: { message, folded, last } }: { item: MessageItem }) {
  // Read from the context and not from a prop: the memo of ThreadMessage looks at the item alone
  // and would hold back a change of busy.
  const busy = useContext(BusyContext)
  if (message.role === 'user' && message.notice) return <AgentsNoticeChip msg={message} />
  return message.role === 'user' ? (
    <UserMessage msg={message} canEdit={!busy} folded={folded} />
  ) : (
    <AssistantMessage msg={message} isLast={last} busy={busy} folded={folded} />
  )
}

/** So much of the end is drawn at once, in px: more than a screen. The others follow when they come near. */
const openingHeight = 1600

/** Always the same, so that nothing is drawn again for a new message. */
function useThreadView({ messages }: Conversation): ThreadView {
  // Written during render, so the view sees the current messages before any child asks. A new
  // messages array also drops the ids, which are worked out again at the first call of isOpening.
  const last = useRef<{ messages: Message[]; ids?: Set<string> }>({ messages })
  if (last.current.messages !== messages) last.current = { messages }
  const [view] = useState(() => ({
    isOpening(id: string) {
      last.current.ids ??= idsAtEnd(last.current.messages)
      return last.current.ids.has(id)
    },
    count: () => last.current.messages.length,
  }))
  return view
}

function idsAtEnd(messages: Message[]): Set<string> {
  const ids = new Set<string>()
  let height = 0
  for (const message of messages.toReversed()) {
    // Checked before adding, so the message that crosses the limit is still included: with guessed
    // heights of 900, 500 and 400 from the end, the third is added at 1400, and the loop stops at
    // 1800.
    if (height >= openingHeight) break
    ids.add(message.id)
    height += guessHeight(message)
  }
  return ids
}

/** So many groups are put into the page at once. */
const groupsAtOnce = 8

/** How many groups at the beginning are still to come: a thread opens at its end, and thousands of messages hold up nothing. */
function useMissing(convId: string, count: number): number {
  // With 20 groups, 12 are missing at first, then 4, then 0. The count matters only when a
  // conversation opens: groups that are added at the end later leave the number as it is.
  const first = { convId, missing: Math.max(0, count - groupsAtOnce) }
  const [state, setState] = useState(first)
  const { missing } = state.convId === convId ? state : first
  // Setting state while rendering makes React render again before it goes on to the children.
  // Until then the line above already uses the new conversation's number, so the old one is never
  // applied to it.
  if (state.convId !== convId) setState(first)
  useEffect(() => {
    if (missing === 0) return
    // One batch for each frame: the new state changes missing, which runs this effect again until
    // 0 is reached.
    const frame = requestAnimationFrame(() => setState({ convId, missing: Math.max(0, missing - groupsAtOnce) }))
    return () => cancelAnimationFrame(frame)
  }, [convId, missing])
  return missing
}

function useThreadGroups(conv: Conversation, openFolds: ReadonlySet<string>): ThreadItem[][] {
  // The memo depends on these three fields and not on conv, so a conversation object that differs
  // elsewhere, in its title for example, is not grouped again.
  const { messages, folds, summary } = conv
  const before = useRef<ThreadItem[][]>([])
  return useMemo(() => {
    before.current = groupItems(threadItems({ messages, folds, summary }, openFolds), before.current)
    return before.current
  }, [messages, folds, summary, openFolds])
}

/** By then most of a step that was asked for has opened. */
const stepOpensMs = 260

function useThreadScroll(
  conv: Conversation,
  missing: number,
  scroller: RefObject<HTMLElement | null>,
  column: RefObject<HTMLElement | null>,
) {
  const scroll = useRef<ThreadScroll>(null)
  const [nearEnd, setNearEnd] = useState(true)
  const count = conv.messages.length
  // Judged once, at mount, and kept: a conversation that was fresh then must not change its mind
  // when a later render finds it older.
  const [first] = useState({ id: conv.id, fresh: isFresh(conv.messages.at(-1)?.createdAt ?? 0) })

  // Has to stand above the other layout effects: React runs them in this order, and they find
  // scroll.current empty until this one has run.
  useLayoutEffect(() => {
    if (!scroller.current || !column.current) return
    scroll.current = new ThreadScroll(scroller.current, column.current, setNearEnd)
    return () => scroll.current?.close()
  }, [scroller, column])

  useLayoutEffect(() => {
    // Runs before the first paint of each conversation, so that its beginning does not flash up.
    // The empty last keyframe lets the column end in its own style.
    scroll.current?.showEnd()
    if (conv.id === first.id && first.fresh) return // it was just begun: its message comes in by itself
    animateUnlessReduced(column.current, [{ opacity: 0, transform: 'translateY(12px)' }, {}], {
      duration: 440,
      easing: easeOutQuick,
    })
  }, [conv.id, first, column])

  // biome-ignore lint/correctness/useExhaustiveDependencies: earlier messages have come in above
  useLayoutEffect(() => scroll.current?.stayAtEnd(), [missing])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a message was sent, or its answer has begun
  useEffect(() => {
    // The effect also runs when the whole conversation changes to one of another length, so the
    // last message may be an old answer, or there may be none.
    const answer = conv.messages.at(-1)
    const isDone = answer?.role === 'assistant' && activeVariant(answer)?.finishedAt !== undefined
    if (isDone && !isFresh(answer.createdAt)) return // it has come back with another version
    // News from the background must not take the user away from what they are reading.
    if (!conv.messages.findLast(message => message.role === 'user')?.notice) scroll.current?.follow()
  }, [count])

  const sought = useStore(state => state.focusAgent)
  useEffect(() => {
    if (!sought) return
    // The step is looked up after the wait, not before, because the fold around it may only now be
    // opening. Another agent sought within that time cancels this jump.
    const timer = setTimeout(() => {
      const answer = sought.msgId ? `[data-msg="${sought.msgId}"] ` : '' // calls of others may have the same ids
      const step = column.current?.querySelector<HTMLElement>(`${answer}.tool.sought`)
      if (step) void scroll.current?.jumpTo(step, 'middle')
    }, stepOpensMs)
    return () => clearTimeout(timer)
  }, [sought, column])

  const jumpTo = async (turn: number) => {
    // The turn is a place among the user messages that stand in the column. Missing earlier groups
    // would shift it, and Thread mounts the navigator only when none are missing.
    const question = column.current && userMessageNodes(column.current)[turn]
    if (!(question instanceof HTMLElement)) return
    // The flash waits for the scrolling to end, or it could be over before the question is in
    // view.
    await scroll.current?.jumpTo(question)
    flash(question)
  }
  const seek = (element: HTMLElement) => scroll.current?.jumpTo(element, 'middle')
  return { nearEnd, follow: () => scroll.current?.follow(), seek, jumpTo }
}

/** Shows where one has landed. */
function flash(element: HTMLElement): void {
  // Removing the class and reading the width forces a layout in between; without that, the browser
  // would see no change when the class is added again.
  element.classList.remove('nav-flash')
  void element.offsetWidth // lets the animation begin anew
  element.classList.add('nav-flash')
  setTimeout(() => element.classList.remove('nav-flash'), 1500)
}

function toggled(set: ReadonlySet<string>, id: string): ReadonlySet<string> {
  const next = new Set(set)
  // Set.delete answers false for an id that was not there, so this one line both removes and adds.
  // The copy gives React a new set to notice.
  if (!next.delete(id)) next.add(id)
  return next
}
