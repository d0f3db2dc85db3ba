import { type Unmade, unmadeNotice } from '../../../shared/chat/unmade'
import { onlyLooks, type ToolName } from '../../../shared/tools/tool-facts'
import { log } from '../../shell'
import { offersTool } from '../calls/tool-offers'
import { perTurn, type RunningTurn } from '../state/running-turn'
import type { ModelStep, Move } from '../state/turn-course'
import { asksForMedia, claimIn } from './claims'

const webTools: ToolName[] = ['web_search', 'fetch_url']
const askedIn = perTurn(() => ({ once: false }))

const question =
  '[Tavrin: your reply reads as if you had just made, looked up or done something, but you have called no tool for it in this turn. The user has your reply, so don\'t repeat it. If something that they want is missing, call its tool now. If your reply claims what isn\'t true, put it right in one sentence. If it is right as it stands (it speaks of something earlier, or is a text written for the user, which claims nothing), answer only "OK".]'

/**
 * Asks the model once when its answer speaks of a result and no tool was called. No picture or video that the user has
 * asked for comes from tools that only look. What the model has said stands in any case.
 */
export function checkClaim(turn: RunningTurn, { result }: ModelStep): Move | null {
  const calls = [...turn.calledTools]
  const isWished = asksForMedia(turn.words)
  if (!turn.toolsOn || !(isWished ? calls.every(onlyLooks) : calls.length === 0)) return null
  const asked = askedIn(turn)
  const answer = result.content
  const claim = claimIn(answer, possibleClaims(turn), isWished)
  if (!claim) return null
  log('claimed without calling a tool:', turn.request.model, claim)
  if (asked.once || !turn.mayGoOn) {
    turn.notice(unmadeNotice[claim](), { unmet: true })
    return null
  }
  asked.once = true
  turn.sendBack(question)
  return 'next'
}

/** What the model could have done now. What it has looked up before it may speak of at any time. */
function possibleClaims(turn: RunningTurn): Unmade[] {
  const { toolsBefore } = turn.request
  const possible: Unmade[] = []
  if (offersTool(turn, 'generate_image')) possible.push('image')
  if (offersTool(turn, 'generate_video', 'edit_video', 'render_animation')) possible.push('video')
  if (turn.calledTools.size > 0) return possible // what it has found, it may speak of
  if (offersTool(turn, ...webTools) && !webTools.some(tool => toolsBefore?.includes(tool))) possible.push('search')
  if (offersTool(turn, 'computer')) possible.push('computer')
  return possible
}
