import { type ClaimKind, inventedResult } from '../../../shared/honesty/invented-result'
import { translate } from '../../../shared/texts/translate'
import { log } from '../../shell'
import { computerIntentPattern } from '../calls/computer-intent'
import { offersTool } from '../calls/tool-offers'
import { type ClaimTexts, perTurn, type RunningTurn } from '../state/running-turn'
import type { ModelStep, Move } from '../state/turn-course'

const mostClaims = 2
/** An answer of more characters holds more than the claim, such as the article that the picture is for. */
const longAnswer = 600
const claimsOf = perTurn(() => ({ count: 0 }))

/**
 * Sends the model back when its answer speaks of a result that nothing has brought. No tool is forced on it: the words
 * may mean something else, and calls cost money or send the user's words out.
 */
export function checkClaim(turn: RunningTurn, { result, shown }: ModelStep): Move | null {
  const answer = result.content
  const kind = turn.toolsOn ? inventedIn(turn, answer) : null
  if (!kind) return turn.claim && !answer.trim() ? gaveUp(turn.claim) : null
  const claims = ++claimsOf(turn).count
  log('claimed without calling the tool:', turn.request.model, `(${claims})`, JSON.stringify(answer.slice(0, 160)))
  if (kind === 'search') return doubtSearch(turn, claims)

  const claim = claimTexts[kind]
  const stays = answer.length > longAnswer
  if (shown && !stays) turn.emit({ type: 'retract', text: shown })
  if (claims > mostClaims || !turn.mayGoOn) return gaveUp(claim)
  if (claims === 1 && !stays) turn.notice(claim.notice())
  turn.claim = claim
  const nudge = kind === 'video' && meansEditing(turn) ? editNudge : claim.nudge
  turn.sendBack(stays ? `${nudge} The text of that reply stays in the answer: don't repeat it.` : nudge, stays)
  return 'next'
}

function gaveUp(claim: ClaimTexts): Move {
  return { type: 'error', kind: 'other', message: claim.gaveUp(), detail: '' }
}

/** Nothing is missing but the truth of some words: the answer stays, and the model may put it right. */
function doubtSearch(turn: RunningTurn, claims: number): Move | null {
  if (claims > 1) {
    turn.notice(
      translate(
        '模型两次都说它搜索过，其实一次也没有调用联网搜索，所以它说的「搜索结果」不可信。可以点「重试」，或者换一个模型。',
      ),
    )
    return null
  }
  if (!turn.mayGoOn) return null
  turn.sendBack(searchNudge)
  return 'next'
}

/** Only what the model could have done, and did not, can be made up. */
function inventedIn(turn: RunningTurn, answer: string): ClaimKind | null {
  const { words: question, calledTools: tools, request } = turn
  const possible: ClaimKind[] = []
  if (offersTool(turn, 'generate_image')) possible.push('image')
  if (offersTool(turn, 'generate_video', 'edit_video', 'render_animation')) possible.push('video')
  if (offersTool(turn, 'web_search', 'fetch_url')) possible.push('search')
  if (offersTool(turn, 'computer') && computerIntentPattern.test(question)) possible.push('computer')
  return inventedResult({ question, answer, tools, toolsBefore: request.toolsBefore ?? [] }, possible)
}

/** The conversation has a video to work on, or no model could make a new one. */
function meansEditing(turn: RunningTurn): boolean {
  if (!offersTool(turn, 'edit_video')) return false
  return turn.media.usable().some(item => item.kind === 'video') || !offersTool(turn, 'generate_video')
}

const searchNudge =
  "[Tavrin 检查] Your last reply said you searched or looked things up, but you did not call web_search in this turn. The user still sees that reply. If the question needs recent or checkable information, call web_search now and put right what was wrong; otherwise say in one sentence that you did not search. Don't mention this check."

const editNudge =
  "[Tavrin 检查] Your last reply said a video was made or edited (or that it failed), but you called no video tool in this turn — nothing was made and the user sees nothing. To edit a video of the conversation, call edit_video (or make_subtitles / render_animation); to make a new one, call generate_video if it is available. If the user wants neither, answer without claiming any result. Don't mention this check."

const claimTexts: Record<Exclude<ClaimKind, 'search'>, ClaimTexts> = {
  video: {
    notice: () =>
      translate('模型说视频已经生成（或生成失败），其实这一轮它没有调用视频工具。Tavrin 收回了那段话，让它真正去做。'),
    gaveUp: () =>
      translate(
        '模型两次都只是说它调用了视频工具，其实一次也没有调用，所以这次没有生成任何视频，它说的结果（成功或失败）都不是真的。可以点「重试」，或者换一个模型；也可以在模型列表里直接选视频模型来生成。',
      ),
    nudge:
      '[Tavrin 检查] Your last reply said a video was made (or that making it failed), but you did not call generate_video in this turn — no video was made and the user sees nothing. If the user wants a video (including "try again" / "make it again"), call generate_video now. If they don\'t, answer without claiming any result. Don\'t mention this check.',
  },
  image: {
    notice: () =>
      translate('模型说图片已经生成（或生成失败），其实这一轮它没有调用图片工具。Tavrin 收回了那段话，让它真正去做。'),
    gaveUp: () =>
      translate(
        '模型两次都只是说它画好了图，其实一次也没有调用图片工具，所以这次没有生成任何图片，它说的结果（成功或失败）都不是真的。可以点「重试」，或者换一个模型；也可以在模型列表里直接选图片模型来生成。',
      ),
    nudge:
      '[Tavrin 检查] Your last reply said a picture was made (or that making it failed), but you did not call generate_image in this turn — no picture was made and the user sees nothing. If the user wants a picture (including "try again" / "another one"), call generate_image now. If they don\'t, answer without claiming any result. Don\'t mention this check.',
  },
  computer: {
    notice: () =>
      translate('模型说已经在电脑上操作过了，其实这一轮它没有调用操作电脑的工具。Tavrin 收回了那段话，让它真正去做。'),
    gaveUp: () =>
      translate(
        '模型两次都说它在电脑上操作过，其实一次也没有调用操作电脑的工具，所以电脑上什么都没发生。可以点「重试」，或者换一个模型。',
      ),
    nudge:
      "[Tavrin 检查] Your last reply said you did something on the computer (opened, clicked, typed, saved…), but you called no computer tool in this turn — nothing happened on the user's screen. If the user wants it done, use the computer tools now (request_access first, then a screenshot). If they don't, answer without claiming any result. Don't mention this check.",
  },
}
