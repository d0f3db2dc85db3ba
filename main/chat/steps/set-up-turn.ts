/*
 * Brings a turn from the bare request to the state in which its first model call can be made.
 * Results are left on the turn (dialogue, think, ollamaContext, opened, toolsOn), where later
 * steps of the set-up and the step loop read them, so the order in setUpTurn matters. Attachments
 * come first, then thinking, the local model and folders, then limits and tool offers, and last
 * the system texts that depend on these. A media turn stops after its attachments and prompt.
 */
import type { ChatRequest } from '../../../shared/chat/chat'
import { aboutOwnNotes } from '../../../shared/model-texts/own-notes'
import { formatCount, translate } from '../../../shared/texts/translate'
import { toolName } from '../../../shared/tools/tool-declaration'
import { toolFacts } from '../../../shared/tools/tool-facts'
import { factsOf, lastUserText } from '../../models'
import { answeringFolders, existingFolders, log } from '../../shell'
import { addBackgrounds, addFamilyGuidance, gatherOffers, noToolsNotice, offersServerTools } from '../calls/tool-offers'
import { expandAttachmentParts } from '../media/attachments'
import { withGenerationPrompt } from '../media/media-roads'
import { leaveOutRefusedFiles } from '../media/refused-files'
import { deliversNews } from '../requests/cause'
import { untilStopped } from '../state/patience'
import type { RunningTurn } from '../state/running-turn'
import { isSmallWindow } from '../state/turn-limits'
import {
  deepResearchPrompt,
  noToolsText,
  smallStepsPrompt,
  toolHonestyText,
  unavailableFoldersText,
} from '../state/turn-texts'
import { providerName } from './step-usage'

/** Decides all that a turn needs before its first request to the model. */
export async function setUpTurn(turn: RunningTurn): Promise<void> {
  const { gen, preset } = turn.request
  turn.dialogue.replace(await expandAttachmentParts(turn.messages, turn.engine.program, turn.isMedia))
  // What follows prepares a chat with tools, which a media turn does without; it has no task
  // opened here either.
  if (turn.isMedia) {
    if (gen?.prompt) turn.dialogue.rewrite(all => withGenerationPrompt(all, gen.prompt, gen.params))
    return
  }
  await leaveOutRefusedFiles(turn)
  // A main turn has waited for our own engine already.
  if (turn.sub && preset === 'kilnor') await turn.engine.local.ensureKilnorModel({ signal: turn.signal })
  openTask(turn)
  // Has to come before prepareOllama, which may take the choice back.
  chooseThinking(turn)
  const knowsTools = await prepareOllama(turn)
  await openFolders(turn)
  // Stands after ollamaContext and the folders are set, and before warnOfSmallWindow reads the
  // limits.
  turn.measureLimits()
  warnOfSmallWindow(turn)
  await gatherOffers(turn)
  const { tools } = factsOf(turn.settings.providers, turn.request)
  // Strictly false: a service that says nothing about tools counts as able. This is settled before
  // addGuidance and canLookUp, which go by toolsOn.
  if (!knowsTools || tools === false) doWithoutTools(turn)
  const notes = aboutOwnNotes()
  if (notes) turn.dialogue.addSystemText(notes)
  await addBackgrounds(turn)
  if (turn.toolsOn) addGuidance(turn)
  if (turn.sub && !canLookUp(turn)) turn.dialogue.addSystemText(noToolsText)
}

/** Sub-agents work on their caller's account. */
function openTask(turn: RunningTurn): void {
  const { request, sub, account, engine } = turn
  if (sub) return
  // An incognito chat is booked with an empty title, so the user's words stay out of the usage
  // book.
  engine.program.usage.startTask({
    id: account.taskId,
    convId: request.convId ?? '',
    title: request.incognito ? '' : titleOf(request),
    model: request.model,
    provider: providerName(turn),
    mode: request.power?.mode ?? 'save',
  })
}

/** What the user reads of a task in their usage: their own words, or why the program began it. */
function titleOf({ ask, messages }: ChatRequest): string {
  const asked = ask || lastUserText(messages)
  return deliversNews(asked) ? translate('后台任务的消息') : asked
}

function chooseThinking(turn: RunningTurn): void {
  const { think } = turn.request
  // An effort with an empty body would add no field to the request, so it isn't noted as a wish.
  if (think && Object.keys(think.body).length > 0) turn.think = think
}

/** Gives the model room in memory, and asks what it is able to do. False when it can't call tools. */
async function prepareOllama(turn: RunningTurn): Promise<boolean> {
  const { ollamaOrigin: origin, engine } = turn
  const { local } = engine
  if (!origin) return true
  const { model } = turn.request
  // Awaited before the two questions below, so that the context is fitted once room has been made.
  await local.makeRoomForOllama(origin, model)
  // Each question has its own catch, so one that fails costs just its own answer: without caps the
  // context is still used, and without a context it is 8192.
  const facts = Promise.all([
    local.ollamaCaps(origin, model).catch(() => null), // an old server doesn't tell
    local.fitLocalContext(origin, model).catch(() => 8192),
  ])
  // When the user stops, the fallbacks are taken and set-up runs on; runTurn's work looks at the
  // signal afterwards.
  const [caps, context] = await untilStopped(turn.signal, facts, [null, 8192])
  turn.ollamaContext = context
  // An empty list of levels means that the model can't think, so a wish such as 'high' is dropped.
  // 'none' stays, and so does any wish when the caps are unknown.
  if (caps?.thinking?.levels.length === 0 && turn.think?.effort !== 'none') turn.think = undefined
  // Unknown caps give true here; the provider's settings may still say no in setUpTurn.
  return caps?.tools !== false
}

async function openFolders(turn: RunningTurn): Promise<void> {
  const { request, sub, settings, signal } = turn
  // A sub-agent takes the folders handed to it. They are checked for an answer, but not against
  // the settings, and nobody is told of those that drop out.
  if (sub?.roots) {
    turn.opened = await answeringFolders(sub.roots, signal)
    return
  }
  const answering = await answeringFolders(request.folders, signal)
  turn.opened = existingFolders(answering, settings.workspace.folders)
  // Folders that are gone and folders that aren't allowed end up in one list, in the order of the
  // request.
  const missing = request.folders.filter(folder => !turn.roots.includes(folder))
  if (missing.length === 0) return
  const message = translate('文件夹不可用（不存在或已取消授权）：{0}', missing.join(translate('、')))
  turn.notice(message, request.taskId ? { unmet: true } : {}) // a scheduled task has the one it works in
  turn.dialogue.addSystemText(unavailableFoldersText(missing, turn.roots.length > 0))
}

function warnOfSmallWindow(turn: RunningTurn): void {
  const { localWindow } = turn.limits
  if (!turn.request.research || !isSmallWindow(localWindow)) return
  turn.notice(
    translate(
      '这个本地模型的上下文窗口只有约 {0} tokens，深度研究要读很多网页，很快会装满：网页会读得短一些，早先读的会压缩，快满时直接根据已读到的内容作答。要做完整的研究，换一个窗口更大的模型更好',
      formatCount(localWindow),
    ),
  )
}

function doWithoutTools(turn: RunningTurn): void {
  // Also keeps addGuidance from being called, and makes canLookUp false for a sub-agent.
  turn.toolsOn = false
  log('tools not supported by', turn.request.model)
  const message = noToolsNotice(turn)
  if (message) turn.notice(message)
}

function addGuidance(turn: RunningTurn): void {
  const { request } = turn
  // Conditions that don't hold leave a falsy entry, which the loop skips. The tools are read from
  // the turn, so gatherOffers must have run.
  const texts = [
    turn.tools.some(tool => toolFacts(toolName(tool))?.tempting) && toolHonestyText,
    turn.isOllama && smallStepsPrompt,
    request.research && request.tools && deepResearchPrompt,
  ]
  for (const text of texts) if (text) turn.dialogue.addSystemText(text)
  addFamilyGuidance(turn)
}

/**
 * Switched-on tools are not enough: the request must want them, a folder must be open, or the
 * service must bring its own. Otherwise a sub-agent is told that it has none.
 */
function canLookUp(turn: RunningTurn): boolean {
  return turn.toolsOn && (turn.request.tools || turn.roots.length > 0 || offersServerTools(turn))
}
