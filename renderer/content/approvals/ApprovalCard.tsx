/*
 * Draws the card on which the user allows or refuses a waiting call, and passes the answer on.
 * ApprovalCard picks who receives the answer and gives requests for access to programs a card of
 * their own; the rest goes to Question, where the buttons and the Enter key meet in one function.
 * What is asked is drawn by ApprovalBody according to the risk, with Written for diffs and pages.
 * The only state is whether an answer was given and which form of a page is open; the rest is
 * derived from the part on each render.
 */
import { type ReactNode, useRef, useState } from 'react'
import { ellipsize } from '../../../shared/basics/values'
import type { ToolPart } from '../../../shared/chat/conversation'
import { translate, translateParts } from '../../../shared/texts/translate'
import type { ApprovalDecision, ApprovalExtra, ApprovalRequest, WriteApproval } from '../../../shared/tools/tool'
import { Button } from '../../kit/Button'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import {
  CommandIcon,
  ComputerIcon,
  DeleteIcon,
  EditIcon,
  type Icon,
  ImageIcon,
  LockIcon,
  McpIcon,
  PayIcon,
  ScheduleIcon,
  SendOutIcon,
  TokensIcon,
  WebIcon,
  WorkflowIcon,
} from '../../kit/icons'
import { byOnePress } from '../../kit/one-press'
import { ScrollingText } from '../../kit/ScrollingText'
import { answerApproval } from '../../state'
import { PictureButton } from '../media/PictureButton'
import { DiffLines } from '../steps/DiffLines'
import { revealDirectionSigns } from '../texts/direction-signs'
import { isAlive, WebPage } from '../web/WebPage'
import { AppAccessApproval } from './AppAccessApproval'
import { approvalTexts } from './approval-texts'
import { ToTheEnd } from './ToTheEnd'
import { useEnterKey } from './use-enter-key'
import { WorkflowDetails } from './WorkflowDetails'
import './approvals.css'

interface ApprovalCardProps {
  part: ToolPart
  /** Takes the answer instead of the request that waits for it. */
  onAnswer?: OnAnswer
}

/** `extra`: what exactly is allowed, where the user can choose. */
export type OnAnswer = (decision: ApprovalDecision, extra?: ApprovalExtra) => void

/** Asks the user before a call goes on. */
export function ApprovalCard({ part, onAnswer: given }: ApprovalCardProps) {
  const { approval } = part
  // No hook is called in this component, so it may return early; the hooks live in the components
  // below.
  if (!approval) return null
  const onAnswer = given ?? ((decision, extra) => answerApproval(approval, decision, extra))
  // Access to programs needs a tier for each of them, which the plain answers of Question cannot
  // express.
  if (approval.risk === 'computer' && approval.kind === 'access')
    return <AppAccessApproval part={part} approval={approval} onAnswer={onAnswer} />
  return <Question part={part} approval={approval} onAnswer={onAnswer} />
}

/** What the call wants, and three answers. */
function Question({ part, approval, onAnswer }: Required<ApprovalCardProps> & { approval: ApprovalRequest }) {
  const card = useRef<HTMLElement>(null)
  const [answered, setAnswered] = useState(false)
  // The one way out for buttons and Enter alike. The first answer wins and later ones are dropped,
  // so the call is not answered twice.
  const answer = (decision: ApprovalDecision) => {
    if (answered) return
    setAnswered(true)
    onAnswer(decision)
  }
  const byEnter = useEnterKey(card, () => answer('allow'))

  // The icon goes from the particular to the general: first a kind of pay, delete or send, then a
  // write that carries words, then the risk itself. A kind without an icon of its own falls
  // through to the next.
  const texts = approvalTexts(approval, part)
  const RiskIcon =
    ('kind' in approval && actionIcons[approval.kind]) ||
    (approval.risk === 'write' && approval.words && ScheduleIcon) ||
    icons[approval.risk]
  return (
    <section
      ref={card}
      className={`approve risk-${approval.risk}`}
      data-id={part.id}
      aria-label={ellipsize(revealDirectionSigns(subjectOf(approval)), 300) || texts.headline}
    >
      <div className="approve-head" role="alert" aria-live="polite">
        <RiskIcon />
        {texts.headline}
      </div>
      <ApprovalBody approval={approval} />
      <div className="approve-acts">
        <Button variant="primary" size="sm" disabled={answered} onClick={byOnePress(() => answer('allow'))}>
          {texts.allow}
          {byEnter && <kbd>Enter</kbd>}
        </Button>
        {texts.session && (
          <Button
            size="sm"
            disabled={answered}
            data-tip={texts.session.tip}
            onClick={byOnePress(() => answer('session'))}
          >
            {texts.session.label}
          </Button>
        )}
        <Button
          variant="ghost"
          size="sm"
          className="approve-deny"
          disabled={answered}
          onClick={byOnePress(() => answer('deny'))}
        >
          {texts.deny}
        </Button>
      </div>
    </section>
  )
}

/** The start of a longer one says no more than the command itself. */
const longestPart = 80

function ApprovalBody({ approval }: { approval: ApprovalRequest }): ReactNode {
  const { risk } = approval
  // Signs that turn text round are made visible before anything is drawn, so U+202E appears as
  // <U+202E>. Without this a command could read differently from what would run. A new text field
  // of a request has to go through the same function.
  const title = revealDirectionSigns(approval.title)
  const detail = revealDirectionSigns(approval.detail ?? '')
  if (risk === 'workflow') return <WorkflowDetails approval={approval} />
  if (risk === 'command') {
    const cwd = revealDirectionSigns(approval.cwd ?? '')
    // Shown only up to longestPart and outside scheduled runs. Revealing comes before the length
    // is checked, so one direction sign counts as the eight characters of <U+202E>.
    const part = revealDirectionSigns(approval.asksFor ?? '')
    const programs = (approval.programs ?? []).map(revealDirectionSigns)
    return (
      <>
        <ToTheEnd>
          <ScrollingText>{detail}</ScrollingText>
        </ToTheEnd>
        {cwd && <p className="approve-note">{translateParts('在 {0} 中运行', <code key="cwd">{cwd}</code>)}</p>}
        {part && part.length <= longestPart && !approval.task && (
          <p className="approve-note">
            {translateParts('因为其中这一段，要单独问你：{0}', <code key="part">{part}</code>)}
          </p>
        )}
        {approval.task && (
          <p className="approve-note">{translate('「总是允许」包括以后运行的所有命令，也包括会删除或发布的')}</p>
        )}
        {programs.length > 0 && (
          <p className="approve-title">{translate('它还会运行这个文件夹自带的程序：{0}', programs.join(', '))}</p>
        )}
      </>
    )
  }
  // The remaining risks share this layout. For mcp the detail holds the arguments and gets a
  // scrolling box, for computer it is left out, and for the others it is a plain note.
  return (
    <>
      <p className="approve-title">{title}</p>
      {risk === 'mcp'
        ? hasArguments(detail) && (
            <ToTheEnd>
              <ScrollingText>{detail}</ScrollingText>
            </ToTheEnd>
          )
        : risk !== 'computer' && detail && <p className="approve-note">{detail}</p>}
      {risk === 'browser' && approval.purpose && (
        <p className="approve-title">{translate('模型说：{0}', revealDirectionSigns(approval.purpose))}</p>
      )}
      {(risk === 'write' || risk === 'browser') && approval.words && (
        <ToTheEnd>
          <ScrollingText className="approve-words">{revealDirectionSigns(approval.words)}</ScrollingText>
        </ToTheEnd>
      )}
      {risk === 'write' && <Written approval={approval} />}
      {risk === 'browser' && approval.image && <PictureButton src={approval.image} />}
      {risk === 'computer' && approval.kind !== 'access' && approval.image && (
        <PictureButton src={approval.image} mark={approval.mark} />
      )}
    </>
  )
}

/** A new page as its readers will see it, or as it is written; of one that was there, first what changes. */
function Written({ approval: { diff = [], page } }: { approval: WriteApproval }) {
  // One line that is not an addition is enough, and context lines count as well. With an empty
  // diff this is false.
  const changes = diff.some(({ t }) => t !== '+')
  // Each line must be context, an @ row, or look like a style rule: "color: red;" passes, "<p>Dear
  // Ada" does not. A change made only of such lines opens as the page, unless the page is alive;
  // then the source still comes first. This is decided once, when the card is mounted, and
  // afterwards the form is the user's.
  const isStyle = diff.every(({ t, s }) => t === ' ' || t === '@' || /[{};]\s*$|^\s*@\w/.test(s)) // it says nothing to most
  // Much of a page that runs scripts may not show without them.
  const [form, setForm] = useState<'page' | 'source'>(() =>
    (changes && !isStyle) || (page && isAlive(page.html)) ? 'source' : 'page',
  )
  // False when the diff is empty, and the code below relies on that to leave out the switch.
  const lines = diff.length > 0 && (
    <ToTheEnd>
      <DiffLines lines={diff} max={200} />
    </ToTheEnd>
  )
  // Without a page there is just the diff, or nothing at all if that is empty too.
  if (!page) return lines
  // A page without a diff is drawn even while the form is 'source', as there is no source to show.
  return (
    <>
      {lines && (
        <SegmentedControl<'page' | 'source'>
          className="approve-form"
          value={form}
          onChange={setForm}
          options={[
            { value: 'page', label: translate('排版') },
            { value: 'source', label: translate(changes ? '改动' : '源码') },
          ]}
        />
      )}
      {lines && form === 'source' ? (
        lines
      ) : (
        <div className="approve-page">
          <WebPage {...page} />
        </div>
      )}
    </>
  )
}

/** What whoever comes to the buttons by keyboard has to know. */
function subjectOf(approval: ApprovalRequest): string {
  // A command is named by its detail, because its title may be empty. For the browser, missing
  // pieces are dropped before joining, so no double spaces arise. The text comes back raw;
  // Question reveals the direction signs, cuts it to 300 and takes the headline if nothing is
  // left.
  const { risk, title, detail = '' } = approval
  return risk === 'browser'
    ? [title, approval.purpose, approval.words].filter(Boolean).join(' ')
    : risk === 'command'
      ? detail
      : title
}

/**
 * Blank text, {} and { } count as no arguments; {"path":"a"} counts as some.
 */
const hasArguments = (detail: string) => !/^\s*(?:\{\s*\})?\s*$/.test(detail)

/**
 * The Record type demands an entry for every risk, so a new risk does not compile until it has an
 * icon. Question depends on that for its last fallback.
 */
const icons: Record<ApprovalRequest['risk'], Icon> = {
  read: LockIcon,
  write: EditIcon,
  delete: DeleteIcon,
  command: CommandIcon,
  mcp: McpIcon,
  browser: WebIcon,
  computer: ComputerIcon,
  workflow: WorkflowIcon,
  media: ImageIcon,
  budget: TokensIcon,
}

/** What a step would do on a page, or on the user's computer. */
const actionIcons: Record<string, Icon> = { pay: PayIcon, delete: DeleteIcon, send: SendOutIcon }
