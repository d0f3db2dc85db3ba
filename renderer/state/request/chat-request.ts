import { firstCharacters } from '../../../shared/basics/values'
import type { ChatRequest, DirectGeneration, EarlierPart, PictureEdit } from '../../../shared/chat/chat'
import {
  activeVariant,
  attachmentUrl,
  type Conversation,
  type Message,
  type SentMessage,
  type ToolPart,
  toolMeta,
} from '../../../shared/chat/conversation'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import { apiFormatOf } from '../../../shared/models/api-format'
import { isLocalEndpoint, staysHere } from '../../../shared/models/endpoints'
import { modelFacts } from '../../../shared/models/model-facts'
import { isChatModel, largestWholeVideo } from '../../../shared/models/model-kinds'
import type { ModelChoice } from '../../../shared/models/providers'
import { powerLimitsOf, type ResolvedPower, resolvePowerProfile } from '../../../shared/settings/power'
import type { Settings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { Terms } from '../../../shared/tools/leave'
import type { LoadToolsMeta } from '../../../shared/tools/tool-cards'
import { allowedOf } from '../conversations/choices'
import { answersIn } from '../conversations/message-parts'
import { thinkFields } from '../models/effort'
import { buildChatMessages, messagesLeftOut } from './chat-messages'
import { toolsCalled } from './honesty-note'
import {
  allSentFiles,
  collectMadeFiles,
  collectMediaCatalogue,
  collectSlideDecks,
  idsInUse,
  numbersIn,
  pdfAttachments,
} from './media-catalogue'
import { projectPrompt } from './system-prompt'
import type { TurnFlags } from './turn-flags'
import { markedPairs, stripImages } from './user-content'

export interface Turn {
  requestId: string
  target: ReplyTarget
  conversation: Conversation
  settings: Settings
  choice: ModelChoice
  /** The operating system as Node names it. */
  platform: string
  gen?: DirectGeneration
}

type TurnBasis = Pick<Turn, 'conversation' | 'settings' | 'choice'>

export interface RequestOptions extends Terms {
  /** Request id of the interrupted turn to go on from. */
  resume?: string
  /** Leave pictures out, for a model that can't see them. */
  noImages?: boolean
  /** The prompt on a timer that is due. */
  cronId?: string
}

/** The messages before the answer. */
export function historyBefore({ messages }: Conversation, { msgId }: Pick<ReplyTarget, 'msgId'>): Message[] {
  return messages.slice(
    0,
    messages.findIndex(({ id }) => id === msgId),
  )
}

/** An answer that is taken up again goes on with what it has made so far, under the same ids. */
function historyWith(conversation: Conversation, target: ReplyTarget): Message[] {
  const answer = conversation.messages.find(({ id }) => id === target.msgId)
  return [...historyBefore(conversation, target), ...(answer ? [answer] : [])]
}

export function turnFlagsOf({ conversation, settings, choice }: TurnBasis, { taskId }: Terms = {}): TurnFlags {
  const { provider, model } = choice
  const chats = isChatModel(model)
  const research = chats && conversation.research === true
  // Nobody sits by a scheduled run to switch the web on. Of a model on this computer, the user may want that all stays there.
  const isRun = taskId !== undefined && !staysHere(provider, model)
  return {
    vision: model.vision,
    see: chats && model.vision && powerOf({ conversation, settings, choice }).see,
    wholeVideo: chats ? (modelFacts(model, provider).watches ? largestWholeVideo : 0) : Infinity,
    local: isLocalEndpoint(provider.baseURL, provider.preset),
    web: settings.webSearch.enabled || research || isRun,
    serverWeb: settings.webSearch.anthropicServer === true && (model.format ?? apiFormatOf(provider)) === 'anthropic',
    research,
  }
}

function powerOf({ conversation, settings, choice }: TurnBasis): ResolvedPower {
  return resolvePowerProfile(settings, conversation.power, choice.provider, choice.model)
}

/** Everything the main process needs to run the turn. What a model that makes media can't use is left out. */
export function buildChatRequest(given: Turn, options: RequestOptions = {}): ChatRequest {
  const turn = options.noImages ? blind(given) : given
  const { requestId, target, conversation, settings, choice, platform, gen } = turn
  const { provider, model } = choice
  const { resume, wsMode, wsModeChosen, taskId, cronId, noImages } = options
  const history = historyBefore(conversation, target)
  const asked = history.findLast(message => message.role === 'user')
  const flags = turnFlagsOf(turn, options)
  const power = powerOf(turn)
  const { historyCap } = power
  const context = { settings, conversation, modelId: model.id, platform, flags, historyCap }
  const messages = buildChatMessages(history, { ...context, answer: conversation.messages[history.length] })
  const earlier = isChatModel(model) ? earlierPart(messagesLeftOut(history, context)) : undefined
  const edit = asked && pictureEdit(asked)
  return {
    requestId,
    convId: conversation.id,
    target,
    messages: noImages ? stripImages(messages) : messages,
    answersBefore: answersIn(historyWith(conversation, target)),
    model: model.id,
    baseURL: provider.baseURL,
    apiKey: provider.apiKey,
    providerId: provider.id,
    providerName: provider.name,
    preset: provider.preset,
    temperature: settings.temperature,
    maxTokens: settings.maxTokens,
    ...(model.vision && { vision: true }),
    power: powerLimitsOf(power, settings, provider, model),
    tools: flags.web,
    // Nobody has seen the folders of a scheduled run beside the message box: of one that isn't allowed, its answer tells.
    folders: taskId ? conversation.folders : allowedOf(conversation.folders, { settings }),
    memory: settings.memory.enabled && !conversation.noMemory,
    ...(conversation.noMemory && { incognito: true }),
    ...(isChatModel(model) && chatFields(turn, resume ? historyWith(conversation, target) : history, asked, flags)),
    ...(earlier && { earlier }),
    ...(usedComputerRecently(history) && { computerUsed: true }),
    toolsBefore: toolsCalled(history),
    ...(edit && { edit }),
    ...(gen && { gen }),
    ask: asked ? firstCharacters(asked.text || attachmentNames(asked), 200) : '',
    ...(resume && { resume }),
    ...(wsMode && { wsMode }),
    ...(wsModeChosen && { wsModeChosen }),
    ...(taskId && { taskId }),
    ...(cronId && { cronId }),
  }
}

/** Tools must not show it pictures either. */
function blind(turn: Turn): Turn {
  const { choice } = turn
  return { ...turn, choice: { ...choice, model: { ...choice.model, vision: false } } }
}

/** What only a model that talks and calls tools can use. */
function chatFields(
  { conversation, settings, choice }: Turn,
  history: Message[],
  asked: SentMessage | undefined,
  { research }: TurnFlags,
): Partial<ChatRequest> {
  const hasServers = settings.mcp?.servers.some(({ enabled }) => enabled)
  const thinking = thinkFields(settings, choice)
  const project = projectPrompt(settings, conversation)
  const numbered = numbersIn(conversation.messages)
  return {
    skills: true,
    ...(project && { project }),
    media: collectMediaCatalogue(history, numbered),
    decks: collectSlideDecks(history),
    numbered: idsInUse(conversation.messages, numbered),
    files: collectMadeFiles(history),
    pdfs: pdfAttachments(history),
    sent: allSentFiles(history),
    needs: recentNeeds(history),
    ...(research && { research }),
    ...(hasServers && { mcp: { loaded: recentMcpTools(history) } }),
    ...(thinking && { think: thinking.think }),
    ...(conversation.ultracode && { ultracode: true }),
    ...(asked?.ultracode && !asked.scheduled && { ultracodeAsked: true }),
  }
}

function earlierPart(messages: Message[]): EarlierPart | undefined {
  const sent = messages.filter(message => message.role === 'user')
  const files = sent.flatMap(({ attachments = [] }) => attachments.map(({ name }) => name))
  const upTo = messages.at(-1)?.id
  return upTo === undefined ? upTo : { upTo, files: [...new Set(files)].slice(-30) }
}

/** A model takes the mask of one picture. Of several, the copies that show the marks have to tell. */
function pictureEdit({ text, attachments = [] }: SentMessage): PictureEdit | undefined {
  const [original, copy] = markedPairs(attachments)[0] ?? []
  const isOne = attachments.filter(({ edit }) => edit === 'marked').length === 1
  if (!isOne || !original?.file || !copy?.file) return undefined
  const mask = original.mask && { mask: attachmentUrl(original.mask) }
  return { image: attachmentUrl(original.file), marked: attachmentUrl(copy.file), ...mask, prompt: text }
}

function attachmentNames({ attachments = [] }: SentMessage): string {
  return attachments.map(({ name }) => name).join(translate('、'))
}

/** Tools of the last answers, newest first. */
function recentTools(messages: Message[]): ToolPart[] {
  return messages
    .slice(-12)
    .reverse()
    .flatMap(message => (message.role === 'assistant' ? (activeVariant(message)?.parts ?? []).toReversed() : []))
    .filter(part => part.type === 'tool')
}

/** Tools of the user's own servers that the model has used lately: they are offered at once, not only on demand. */
function recentMcpTools(messages: Message[]): string[] {
  const used = recentTools(messages).filter(({ name, status }) => status === 'done' && name.startsWith('mcp__'))
  return [...new Set(used.map(({ name }) => name))].slice(0, 12)
}

/** It may take an answer of the user until the model can go on with its tools. */
function recentNeeds(messages: Message[]): string[] {
  const calls = recentTools(messages.slice(-6)).filter(({ name }) => name === 'more_tools')
  return calls.flatMap(call => toolMeta<LoadToolsMeta>(call, 'tools')?.loaded?.map(({ tool }) => tool) ?? [])
}

function usedComputerRecently(messages: Message[]): boolean {
  return recentTools(messages).some(({ meta }) => meta?.kind === 'computer')
}
