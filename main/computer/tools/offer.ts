/*
 * Builds what a turn gets for using the computer: the tools in one of two forms, the guidance that
 * fits them, and the function that runs a call. A call first claims the computer for its turn,
 * then registers the turn's `stop` in the conversation's session, and only then runs. Turns of one
 * conversation share that session.
 */
import { asText } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { modeOf } from '../../../shared/tools/leave'
import type { ToolResult } from '../../../shared/tools/tool'
import type { ToolOffer, ToolRun, Turn } from '../../chat'
import { refused } from '../../models'
import type { Computer } from '../computer'
import {
  computerAppsToolDefinition,
  computerPromptBlock,
  computerToolDefinition,
  nativeComputerTool,
  usesNativeComputerTool,
} from './declarations'
import { runComputerTool } from './run'

/** The service's own computer tools where the model was trained on them, else one function of ours. */
export function offerComputer(computer: Computer, turn: Turn): ToolOffer {
  const { request, signal } = turn
  const { onWindows } = computer
  const native =
    turn.style === 'anthropic' && usesNativeComputerTool(request.model) && !refused.computerTools.at(request)

  const session = computer.getComputerSession(turn.convId)
  // One function for the whole offer: the abort listener compares it by identity, so an equal one
  // made anew for each call would never match.
  const stop = () => turn.stop()
  // The user has the computer back at once, also while agents go on. By then, one of those may have it.
  signal.addEventListener('abort', () => session.stop === stop && computer.control.endComputerUse(turn.convId))

  const guidance = computerPromptBlock(native, onWindows)
  return {
    tools: native ? [nativeComputerTool, computerAppsToolDefinition] : [computerToolDefinition(onWindows)],
    guidance: { computer: guidance },
    arrival: guidance,
    repeatable: true,
    afterFailure: call =>
      notExecuted(call, 'an earlier computer action in this turn failed.', translate('前面一步没成功，这一步没有做')),

    async run(call) {
      const holder = turn.claimResource('computer')
      if (holder) {
        const text = `${holder} is using the computer — one at a time in a conversation. Do this part another way, or leave it to them.`
        return notExecuted(call, text, translate('另一个智能体正在用电脑'))
      }
      // Set only after the claim succeeded, so a call that was turned away doesn't replace the
      // holder's `stop`.
      session.stop = stop
      const given = { computer, session, signal, card: call, mode: modeOf(turn), action: actionOf(call) }
      // Also in the native form, a call named `computer` is run as our own function.
      const result = await runComputerTool({ ...given, native: native && call.name !== 'computer' }, call.args)
      return { ...result, changed: true }
    },
  }
}

/**
 * Our functions name the action in their arguments; for other tools the tool's name is the action.
 */
function actionOf({ name, args }: ToolRun): string {
  return name === 'computer' || name === 'computer_apps' ? asText(args.action) : name
}

function notExecuted(call: ToolRun, why: string, error: string): ToolResult {
  return { ok: false, text: `Not executed: ${why}`, meta: { kind: 'computer', action: actionOf(call), error } }
}
