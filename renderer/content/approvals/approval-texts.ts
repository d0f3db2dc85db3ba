/*
 * Chooses the words of an approval card from the kind of risk, the tool's name and how long an
 * answer may last. approvalTexts is the way in: it takes the texts that textsOfRisk picks and, for
 * a step of a scheduled task, rewrites the longer-lasting answer so that it speaks of the task.
 * The tables and helpers below supply headlines and tips. Nothing is remembered here, as the
 * functions only return texts.
 */
import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { ApprovalRequest, WorkflowApproval } from '../../../shared/tools/tool'

/** What a card asks and what its buttons say. */
export interface ApprovalTexts {
  headline: string
  allow: string
  deny: string
  /** The answer that counts for longer, and what exactly it covers. Absent: the user is asked every time. */
  session?: { label: string; tip?: string }
}

export function approvalTexts(approval: ApprovalRequest, part: ToolPart): ApprovalTexts {
  const texts = textsOfRisk(approval, part)
  // A task only rewords a longer answer that is already on offer. A read with once set has no
  // session, so it comes back unchanged and the user is still asked every time.
  if (!approval.task || !texts.session) return texts
  // Whatever the step is, this answer is kept with the task: the button must not promise less than it gives away.
  const label = translate('这个定时任务总是允许')
  if (approval.risk === 'command') return { ...texts, session: { label } } // the card says it, and no hint may cover that
  const tip =
    approval.risk === 'mcp'
      ? translate('「{0}」以后每次运行，都不再问「{1}」现有的工具；以后新加的会问', approval.task, approval.server)
      : translate('「{0}」以后每次运行都不再问这一类', approval.task)
  // The label and tip for the task replace the whole session object, so no words about "this
  // conversation" are left over, while the headline and the allow and deny buttons stay as they
  // were.
  return { ...texts, session: { label, tip } }
}

function textsOfRisk(approval: ApprovalRequest, part: ToolPart): ApprovalTexts {
  // Shared by the cases that ask for plain permission; media, budget and workflow name their own
  // buttons instead.
  const usual = { allow: translate('允许'), deny: translate('拒绝') }
  const forThisChat = translate('本次对话都允许')
  switch (approval.risk) {
    case 'read':
      // With once set, the condition yields false, and spreading false adds no key. The session is
      // then absent rather than empty, which is what approvalTexts tests for.
      return {
        ...usual,
        headline: translate('模型想要读取可能保密的内容，需要你确认'),
        ...(!approval.once && {
          session: { label: forThisChat, tip: translate('这次对话里，读取它不再询问') },
        }),
      }
    case 'mcp':
      return {
        ...usual,
        headline: translate('模型想使用「{0}」的工具，需要你确认', approval.server),
        session: {
          label: translate('本次对话允许它的所有工具'),
          tip: translate('这次对话里，「{0}」现有的工具都不再询问；以后新加的会问', approval.server),
        },
      }
    case 'browser': {
      const { kind, once, site } = approval
      // The two tips differ in what is still asked about afterwards: allowing deletion leaves
      // payment, while allowing submission leaves both deletion and payment.
      const tip = translate(
        kind === 'delete'
          ? '这次对话里，在「{0}」上删除、取消不再询问（付款仍会问）'
          : '这次对话里，在「{0}」上提交、发送不再询问（删除和付款仍会问）',
        site,
      )
      return {
        ...usual,
        headline: translate(browserHeadlines[kind]),
        ...(!once && { session: { label: forThisChat, tip } }),
      }
    }
    case 'computer': {
      // Access to applications is settled before the other kinds, since computerHeadlines has no
      // entry for it. It offers no session, so a task cannot widen it either.
      if (approval.kind === 'access') return { ...usual, headline: translate('模型想操作电脑上的这些应用') }
      const { kind, once, site } = approval
      const tip = translate(
        kind === 'delete'
          ? '这次对话里，在「{0}」里删除不再询问'
          : kind === 'send'
            ? '这次对话里，在「{0}」里发送不再询问'
            : '这次对话里，在「{0}」里回答问题不再询问',
        site,
      )
      return {
        ...usual,
        headline: translate(computerHeadlines[kind]),
        ...(!once && { session: { label: forThisChat, tip } }),
      }
    }
    case 'media':
      return {
        headline: translate('这次要生成的比较多，先跟你确认一下'),
        allow: translate('开始生成'),
        deny: translate('先不做'),
        session: { label: translate('这次对话不再提醒') },
      }
    case 'budget':
      return {
        headline: translate('这个任务用的 token 比较多了，要继续吗？'),
        allow: translate('继续'),
        deny: translate('停下'),
        session: { label: translate('这次对话不再提醒') },
      }
    case 'workflow':
      return {
        headline: translate('模型想运行一个工作流，需要你确认'),
        allow: translate('运行@@wanted'),
        deny: translate('不运行'),
        session: workflowSession(approval.workflow),
      }
    default: {
      // Reached by the risks without a case of their own, whose tips stand in workTips. A scope
      // narrows the longer answer to this one command, and its label says so without a tip;
      // otherwise the tip tells how far the risk's permission goes.
      const session = approval.scope
        ? { label: translate('本次对话都允许这条命令') }
        : { label: forThisChat, tip: translate(workTips[approval.risk]) }
      return { ...usual, headline: headline(approval, part), ...(!approval.once && { session }) }
    }
  }
}

const workTips = {
  write: '这次对话里，改文件不再询问',
  delete: '这次对话里，删除文件不再询问',
  command: '这次对话里，常见的命令、项目自己的脚本和测试不再询问；看得出会删除、发布或发送的仍然会问',
}

/** For a stored workflow the answer lasts; one written for this task is only remembered for its conversation. */
function workflowSession({ name, saved, where }: WorkflowApproval['workflow']): ApprovalTexts['session'] {
  // The order matters: an unsaved workflow is held to the conversation even when where is set.
  // Only a saved one gets a lasting answer, for the project when where is set and for
  // conversations without a folder otherwise.
  if (!saved) return { label: translate('本次对话都允许'), tip: translate('这次对话里再运行它不再询问') }
  return where
    ? { label: translate('这个项目里总是允许'), tip: translate('以后在这个项目里运行「{0}」不再询问', name) }
    : { label: translate('总是允许运行'), tip: translate('以后在没有打开文件夹的对话里运行「{0}」不再询问', name) }
}

/**
 * The tool's name goes before the risk, because these tools do something more particular than
 * their risk tells. Other tools get a sentence built from riskVerbs: write gives "模型想要修改文件，需要你确认".
 */
function headline({ risk }: ApprovalRequest, { name }: ToolPart): string {
  if (name === 'agent' || name === 'worktree')
    return translate('给子智能体建 git worktree 时，git 会运行这个项目自带的程序，需要你确认')
  if (name === 'verify') return translate('Tavrin 想运行项目的测试，检查这次修改')
  if (name === 'save_skill') return translate('模型想保存一个技能，需要你确认')
  if (name === 'cron_create') return translate('模型想在这个对话里定时重复做一件事，需要你确认')
  if (name === 'scheduled_task_create') return translate('模型想新建一个定时任务，需要你确认')
  if (name === 'scheduled_task_update') return translate('模型想修改一个定时任务，需要你确认')
  return translate('模型{0}，需要你确认', translate(riskVerbs[risk] ?? ''))
}

const browserHeadlines = {
  pay: '这一步可能会付款，需要你确认',
  delete: '这一步会在网页上删除或取消，需要你确认',
  send: '这一步会在网页上提交或发送，需要你确认',
}

const computerHeadlines = {
  pay: '这一步可能会付款，需要你确认',
  delete: '这一步会删除东西，需要你确认',
  send: '这一步会发送出去，需要你确认',
  save: '这一步会保存一个打开就会运行的文件，需要你确认',
  answer: '这一步会替你回答一个问题，需要你确认',
}

const riskVerbs: Partial<Record<ApprovalRequest['risk'], string>> = {
  write: '想要修改文件',
  delete: '想要删除',
  command: '想要运行命令',
}
