import { translate } from '../../../shared/texts/translate'
import type { ToolDeclaration } from '../../../shared/tools/tool'
import { toolName } from '../../../shared/tools/tool-declaration'
import { type ToolName, toolFacts } from '../../../shared/tools/tool-facts'
import { log } from '../../shell'
import { showSentLook } from '../media/sent-look'
import { untilStopped } from '../state/patience'
import { perTurn, type RunningTurn } from '../state/running-turn'
import { type GuidanceTopic, guidanceTopics, type ToolFamily, type ToolOffer } from '../tool-family'

/** Asks every family what it brings to the turn. */
export async function gatherOffers(turn: RunningTurn): Promise<void> {
  const { families } = turn.engine
  const offers = await Promise.all(families.map(family => offerOf(turn, family)))
  for (const [i, family] of families.entries()) {
    const offer = offers[i]
    if (offer) turn.offers.set(family, offer)
  }
  turn.tools = [...turn.offers.values()].flatMap(offer => offer.tools)
  turn.toolsOn = turn.tools.length > 0
}

/** A family that fails is left out: the rest of the turn can do without it. */
async function offerOf(turn: RunningTurn, family: ToolFamily): Promise<ToolOffer | null> {
  try {
    return await untilStopped(turn.signal, Promise.resolve(family.offer(turn)), null)
  } catch (error) {
    log('chat: tools not offered:', error)
    return null
  }
}

/** False in a round in which the model has to answer. */
export function mayWork({ answerNow, step, limits }: RunningTurn): boolean {
  return !answerNow && step < limits.steps
}

/** The tools that the model may call in the coming round. In the last one an agent of a workflow still has its answer. */
export function offeredTools(turn: RunningTurn): ToolDeclaration[] {
  if (!turn.toolsOn) return []
  return usableTools(turn).filter(tool => mayWork(turn) || toolName(tool) === 'structured_output')
}

/** Also those that it may no longer call. */
export function usableTools(turn: RunningTurn): ToolDeclaration[] {
  return turn.tools.filter(tool => mayUse(turn, toolName(tool)))
}

/** Sub-agents have only the tools of their kind. */
export function mayUse({ sub, engine }: RunningTurn, tool: string): boolean {
  if (!sub) return true
  const server = engine.families.find(family => family.owns(tool))?.serverOf?.(tool)
  return sub.allows(tool, server) || (sub.agent.teammate === true && toolFacts(tool)?.agents === 'teammates')
}

export function offersTool(turn: RunningTurn, ...names: ToolName[]): boolean {
  return turn.tools.some(tool => names.some(name => name === toolName(tool)))
}

/** The background text of each offer, as it stands in the system message. */
const backgroundsOf = perTurn(() => new Map<ToolOffer, string>())

/** Puts in what the model has to know in any case. */
export async function addBackgrounds(turn: RunningTurn): Promise<void> {
  for (const offer of turn.offers.values()) await renewBackground(turn, offer)
}

async function renewBackground(turn: RunningTurn, offer: ToolOffer): Promise<void> {
  if (!offer.background) return
  const known = backgroundsOf(turn)
  try {
    const text = await offer.background(turn.toolsOn)
    turn.dialogue.replaceSystemText(known.get(offer) ?? '', text)
    known.set(offer, text)
  } catch (error) {
    log('chat: background text failed:', error)
  }
}

/** Puts in what it has to know to use its tools. */
export function addFamilyGuidance(turn: RunningTurn): void {
  for (const text of guidanceOf([...turn.offers.values()])) turn.dialogue.addSystemText(text)
  for (const offer of turn.offers.values()) showSentLook(turn, offer)
}

function guidanceOf(offers: ToolOffer[]): string[] {
  const texts = guidanceTopics.flatMap(topic => offers.flatMap(offer => offer.guidance?.[topic] || []))
  return [...new Set(texts)] // several families need the media list
}

/** The service takes no tools: nothing may speak of them any more. */
export async function withdrawTools(turn: RunningTurn): Promise<void> {
  turn.toolsOn = false
  for (const text of guidanceOf([...turn.offers.values()])) turn.dialogue.replaceSystemText(text, '')
  await addBackgrounds(turn)
}

/** The service refused what a family offered, and the family now knows of it: its tools and texts change places. */
export async function renewOffer(turn: RunningTurn, tool: string): Promise<void> {
  const family = turn.engine.families.find(entry => entry.owns(tool))
  const old = family && turn.offers.get(family)
  if (!family || !old) return
  const next = await offerOf(turn, family)
  const others = turn.tools.filter(entry => !old.tools.includes(entry))
  const first = turn.tools.findIndex(entry => old.tools.includes(entry))
  const place = first < 0 ? others.length : first
  turn.tools = [...others.slice(0, place), ...(next?.tools ?? []), ...others.slice(place)]
  for (const topic of guidanceTopics) swapGuidance(turn, topic, old, next)
  if (next) turn.offers.set(family, next)
  else turn.offers.delete(family)
}

function swapGuidance(turn: RunningTurn, topic: GuidanceTopic, old: ToolOffer, next: ToolOffer | null): void {
  turn.dialogue.replaceSystemText(old.guidance?.[topic] ?? '', next?.guidance?.[topic] ?? '')
}

/**
 * A loaded skill needs tools that the turn did not offer so far. Answers what the model has to be told of them.
 */
export async function bringIn(turn: RunningTurn, needs: readonly string[]): Promise<string[]> {
  const missing = needs.filter(need => !turn.needs.has(need))
  for (const need of missing) turn.needs.add(need)
  const arrivals: string[] = []
  for (const family of turn.engine.families) {
    if (!family.neededFor?.some(need => missing.includes(need))) continue
    const offer = await offerOf(turn, family)
    const known = turn.tools.map(toolName)
    const added = offer?.tools.filter(tool => !known.includes(toolName(tool))) ?? []
    if (!offer || added.length === 0) continue
    turn.offers.set(family, offer)
    turn.addTools(added)
    if (offer.arrival) arrivals.push(offer.arrival)
    showSentLook(turn, offer)
  }
  return arrivals
}

/** What the user gets to read when the model can't call tools. Null when they wouldn't miss any. */
export function noToolsNotice(turn: RunningTurn): string | null {
  const { roots, request } = turn
  if (roots.length > 0) {
    return translate(
      '当前模型不支持工具调用，没法读写本地文件夹，已直接回答。可以换一个支持工具调用的模型（如 GPT、Claude、Qwen、DeepSeek）',
    )
  }
  if (request.tools) return translate('当前模型不支持工具调用，已关闭联网搜索后重新回答')
  return offersServerTools(turn) ? translate('当前模型不支持工具调用，用不了 MCP 工具，已直接回答') : null
}

/** Tools of the user's own tool servers. */
export function offersServerTools({ tools }: RunningTurn): boolean {
  return tools.some(tool => /^mcp__|^load_tools$/.test(toolName(tool)))
}
