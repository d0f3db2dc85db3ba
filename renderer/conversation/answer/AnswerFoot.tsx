/*
 * Draws the line under an answer, which has two faces chosen by answer.streaming. While the answer
 * is written, LiveStatus shows the current step of the plan or a waiting text; afterwards come the
 * buttons to copy, regenerate and switch versions, and the tags about model, effort and cost. It
 * keeps no state of its own: everything is read from the variant, and the buttons call functions
 * of the shared state.
 */
import { formatCompact } from '../../../shared/basics/format'
import type { MessageVariant, VariantUsage } from '../../../shared/chat/conversation'
import { isPictureModel, isVideoModel } from '../../../shared/models/model-kinds'
import { modelLabel } from '../../../shared/models/model-labels'
import { translate } from '../../../shared/texts/translate'
import { EffortTag } from '../../content/EffortTag'
import type { AnswerView } from '../../content/steps/tool-card'
import { CopyButton } from '../../content/texts/CopyButton'
import { useClock } from '../../content/texts/clock'
import { formatDuration } from '../../content/texts/time-labels'
import { mediaUsageText, usageTooltip } from '../../content/texts/usage-texts'
import { classNames } from '../../kit/class-names'
import { IconButton } from '../../kit/IconButton'
import { ResearchIcon, RetryIcon, TokensIcon } from '../../kit/icons'
import { LogoIcon } from '../../kit/logo/SparkLogo'
import { answerText, regenerateReply, switchVariant } from '../../state'
import { completedSteps, latestPlan } from '../plan/plan'
import { VersionSwitch } from '../VersionSwitch'
import { loadProgressOf } from './load-progress'

/** Under an answer: what happens while it is written, afterwards what can be done with it and how it was made. */
export function AnswerFoot({ answer, justDone }: { answer: AnswerView; justDone: boolean }) {
  const { variant, streaming } = answer
  return (
    <footer className={classNames('msg-foot', streaming && 'live')}>
      <LogoIcon size={streaming ? 24 : 22} spin={streaming} />
      {streaming ? (
        <LiveStatus variant={variant} />
      ) : (
        <>
          <div className={classNames('foot-actions', justDone && 'enter')}>
            <AnswerActions answer={answer} />
          </div>
          <AnswerTags variant={variant} />
        </>
      )}
    </footer>
  )
}

/** The step of the plan that is worked on, or why nothing is to be seen yet. */
function LiveStatus({ variant }: { variant: MessageVariant }) {
  // Checked before the plan, or a plan with an open step would hide that the answer has stalled.
  if (variant.progress?.stage === 'stalled') return <WaitStatus variant={variant} />
  const plan = latestPlan(variant)
  // The step in progress wins even if a pending one stands before it; between two steps, the first
  // pending one fills the gap.
  const current =
    plan?.find(({ status }) => status === 'in_progress') ?? plan?.find(({ status }) => status === 'pending')
  if (plan && current) {
    // With 2 of 5 steps completed this shows 3/5. The number comes from the count of completed
    // steps, not from the place of the current one, and is capped at the length of the plan.
    const number = Math.min(plan.length, completedSteps(plan) + 1)
    return <span className="ell num">{translate('第 {0}/{1} 步 · {2}', number, plan.length, current.step)}</span>
  }
  // The first part of the answer ends the waiting text, since the answer itself can then be seen.
  // Load progress also suppresses it, because AssistantMessage shows a card for that.
  return variant.parts.length === 0 && !loadProgressOf(variant) && <WaitStatus variant={variant} />
}

function WaitStatus({ variant: { progress, model } }: { variant: MessageVariant }) {
  // The clock is asked to run only when there is a starting time to count from; other texts do not
  // change with time.
  const now = useClock(progress?.since !== undefined)
  return <span className="shimmer num">{progress ? progressText(progress, now) : firstWords(model)}</span>
}

function progressText({ label, pct, since }: NonNullable<MessageVariant['progress']>, now: number): string {
  // A percentage comes first, so 41.6 reads 42%. Zero counts as no percentage and falls through to
  // the elapsed time, or to dots when there is no starting time.
  if (pct) return `${label} · ${Math.round(pct)}%`
  return since === undefined ? `${label}…` : `${label} · ${formatDuration(now - since)}`
}

/**
 * Used until the first progress report arrives; the kind of model decides how long a wait the user
 * is told to expect.
 */
function firstWords(model: string): string {
  if (isPictureModel(model)) return translate('正在生成图片，通常需要 10–60 秒…')
  if (isVideoModel(model)) return translate('正在生成视频，可能需要几分钟…')
  return translate('正在连接模型…')
}

function AnswerActions({ answer: { message, variant, isLast, busy } }: { answer: AnswerView }) {
  // A message without an active index shows its first variant, so the switch has to start from 0
  // as well.
  const { id, variants, active = 0 } = message
  return (
    <>
      <CopyButton rich text={() => answerText(variant)} />
      {isLast && (
        <IconButton tip={translate('重新生成')} size="sm" disabled={busy} onClick={() => regenerateReply(id)}>
          <RetryIcon />
        </IconButton>
      )}
      {variants.length > 1 && (
        <VersionSwitch
          place={active}
          count={variants.length}
          disabled={busy}
          onSwitch={place => switchVariant(id, place)}
        />
      )}
    </>
  )
}

function AnswerTags({ variant }: { variant: MessageVariant }) {
  // All of this belongs to the variant and not to the message, so the tags change along with the
  // version that is shown.
  const { usage, research, effort, model, providerName } = variant
  const label = modelLabel(model, providerName)
  const researchTip = translate('这个回答是深度研究做的：列计划、多路搜索、读原文、交叉核对')
  return (
    <div className="foot-tags">
      <TokenTag usage={usage} />
      {research && (
        <span data-tip={researchTip}>
          <ResearchIcon />
          {translate('深度研究')}
        </span>
      )}
      {effort && <EffortTag effort={effort} />}
      <span data-tip={`${providerName} · ${label}`}>
        <span className="ell">{label}</span>
      </span>
    </div>
  )
}

/** What an answer cost; the tooltip has the details. */
function TokenTag({ usage }: { usage?: VariantUsage }) {
  const media = usage && mediaUsageText(usage)
  const total = usage ? usage.input + usage.output : 0
  // Usage that has neither tokens nor a media text draws nothing; pictures or videos without a
  // token count still get their tag.
  if (!usage || (total === 0 && !media)) return null
  return (
    <span className={classNames('tok-tag num', usage.estimated && 'est')} data-tip={usageTooltip(usage)}>
      <TokensIcon />
      {total > 0 && (usage.estimated ? '≈' : '') + formatCompact(total)}
      {total > 0 && media && <span className="tok-sep">·</span>}
      {media && <span className="tok-media">{media}</span>}
    </span>
  )
}
